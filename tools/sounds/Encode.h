// Writes sound files as the client reads them: MPEG audio layer III, and before it how much the encoder added.
#pragma once

#include "Base/rtl/ByteReader.h"

#include <lame/lame.h>
#include <memory>
#include <stdexcept>

struct SoundEncoding
{
    int rate = 44100;
    int channels = 1;
    int kilobits = 128;                // a second
    MPEG_mode mode = JOINT_STEREO;     // of two channels
    bool keepsLength = true;           // by a header that tells what to cut
    bool loops = false;
};

// The samples of two channels alternate; full scale is 1.
inline std::vector<uint8_t> EncodeSound(std::span<const float> samples, const SoundEncoding& encoding)
{
    constexpr size_t DELAY = 576 + 529;     // frames that the encoder adds, and any decoder
    constexpr size_t DECODER_DELAY = 529;
    constexpr size_t AROUND = 2304;
    constexpr size_t ROOM_FOR_THE_END = 7200;

    const std::unique_ptr<lame_global_flags, decltype(&lame_close)> lame(lame_init(), lame_close);
    lame_set_in_samplerate(lame.get(), encoding.rate);
    lame_set_out_samplerate(lame.get(), encoding.rate);
    lame_set_num_channels(lame.get(), encoding.channels);
    lame_set_mode(lame.get(), encoding.channels == 1 ? MONO : encoding.mode);
    lame_set_brate(lame.get(), encoding.kilobits);
    lame_set_bWriteVbrTag(lame.get(), 0);     // it would begin with a frame of silence
    lame_set_quality(lame.get(), 2);
    if (lame_init_params(lame.get()) < 0)
        throw std::runtime_error("there is no such encoding");

    const float gain = 1 / lame_get_scale(lame.get());     // low rates are made softer

    // The encoder hears a loop before its start and beyond its end, so that both fit together. All of that is cut.
    const auto channels = static_cast<size_t>(encoding.channels);
    const size_t frames = samples.size() / channels;
    const size_t around = encoding.loops ? AROUND : 0;
    std::vector<float> all;
    for (size_t i = 0; i < (frames + 2 * around) * channels; ++i)
        all.push_back(gain * samples[(i + (frames - around % frames) * channels) % samples.size()]);

    std::vector<uint8_t> stream(all.size() * 5 / 4 + 2 * ROOM_FOR_THE_END);
    const auto room = [&](int used) { return static_cast<int>(stream.size()) - used; };
    const auto count = static_cast<int>(frames + 2 * around);
    int used = encoding.channels == 1
                   ? lame_encode_buffer_ieee_float(lame.get(), all.data(), all.data(), count, stream.data(), room(0))
                   : lame_encode_buffer_interleaved_ieee_float(lame.get(), all.data(), count, stream.data(), room(0));
    if (used < 0)
        throw std::runtime_error("the encoder failed");
    used += lame_encode_flush(lame.get(), stream.data() + used, room(used));
    stream.resize(static_cast<size_t>(used));
    if (!encoding.keepsLength)
        return stream;

    const auto padding = static_cast<size_t>(lame_get_encoder_padding(lame.get()));
    std::vector<uint8_t> file = {'A', 'M', 'P'};
    ByteWriter out(file);
    out.U32(static_cast<uint32_t>((DELAY + around) * channels));
    out.U32(static_cast<uint32_t>((padding - DECODER_DELAY + around) * channels));
    out.Bytes(stream);
    return file;
}
