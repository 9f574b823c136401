// Writes sound files as the client reads them: MPEG audio layer III, and before it how much the encoder added.
#pragma once

#include "Base/rtl/ByteReader.h"

#include <lame/lame.h>
#include <memory>
#include <stdexcept>

struct SoundEncoding
{
    int rate;
    int channels;
    int kilobits;                      // a second
    MPEG_mode mode = JOINT_STEREO;     // of two channels
    bool keepsLength = true;           // with the header, so that it loops without a gap
};

// The samples of two channels alternate; full scale is 1.
inline std::vector<uint8_t> EncodeSound(std::span<const float> samples, const SoundEncoding& encoding)
{
    constexpr int DELAY = 576 + 529;     // of the encoder, and of any decoder
    constexpr int DECODER_DELAY = 529;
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

    const size_t frames = samples.size() / static_cast<size_t>(encoding.channels);
    std::vector<uint8_t> stream(frames * 5 / 4 * static_cast<size_t>(encoding.channels) + 2 * ROOM_FOR_THE_END);
    const auto room = [&](int used) { return static_cast<int>(stream.size()) - used; };
    int used = encoding.channels == 1
                   ? lame_encode_buffer_ieee_float(lame.get(), samples.data(), samples.data(), static_cast<int>(frames),
                                                   stream.data(), room(0))
                   : lame_encode_buffer_interleaved_ieee_float(lame.get(), samples.data(), static_cast<int>(frames),
                                                               stream.data(), room(0));
    if (used < 0)
        throw std::runtime_error("the encoder failed");
    used += lame_encode_flush(lame.get(), stream.data() + used, room(used));
    stream.resize(static_cast<size_t>(used));
    if (!encoding.keepsLength)
        return stream;

    std::vector<uint8_t> file = {'A', 'M', 'P'};
    ByteWriter out(file);
    out.U32(static_cast<uint32_t>(DELAY * encoding.channels));
    out.U32(static_cast<uint32_t>((lame_get_encoder_padding(lame.get()) - DECODER_DELAY) * encoding.channels));
    out.Bytes(stream);
    return file;
}
