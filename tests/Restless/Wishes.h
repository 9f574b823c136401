// What somebody with sense wants to do next: use each thing for what it is for, drag it onto each place that takes it, and
// answer what is asked; while the realm changes the same things. Rather what was done least.
#pragma once

#include "Sight.h"

#include <deque>
#include <map>
#include <random>

class Wishes
{
public:
    // With a word, only plans that have it are followed.
    Wishes(uint32_t seed, std::string word);

    std::string Next();     // a deed, as Hands does it

    // The deed that a wish comes to now, such as "click [InvSlot gear]"; empty when what it names isn't there.
    std::string Resolve(const std::string& wish);

private:
    uint32_t Any(size_t end) { return end ? static_cast<uint32_t>(m_random() % end) : 0; }
    template <typename List>
    auto& AnyOf(List& list)
    {
        return list[Any(std::size(list))];
    }

    std::string Before();     // the game
    std::string Follow(std::deque<std::string>& plan);
    std::string Play();
    void Plan();
    std::string Answer(const std::vector<Thing>& things);
    std::string UseWindow();
    std::string Disturb();
    std::string Type();
    std::string NewName();
    std::string PressKey();
    std::string Meanwhile();
    void Drag(const std::vector<Thing>& things);
    void Touch(const std::vector<Thing>& things);

    // Done to any thing whose kind, parent or window is among the patterns, which have | between them.
    std::string Choose(const std::vector<Thing>& things, const std::string& verb, const std::string& patterns = "");

    std::mt19937 m_random;
    std::string m_word;
    uint32_t m_nextPlan;                        // its number; they are followed in turn
    std::deque<std::string> m_plan;             // wishes, whose places are chosen when it is their turn
    std::deque<std::string> m_planOutside;      // of the game
    std::map<std::string, uint32_t> m_done;     // by kind
    std::vector<uint32_t> m_windows;            // that he likes today
    std::string m_held;                         // the kind of what was taken
    uint32_t m_patience = 0;                    // rests that he still takes for what isn't there
    uint32_t m_curiosity;                       // how many deeds he still does outside of the game
};
