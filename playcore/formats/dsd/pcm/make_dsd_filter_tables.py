#!/usr/bin/python3
"""Prints dsd_filter_tables.h: the low-pass filters between one-bit audio and PCM.

Needs python3-scipy. The build doesn't run this; run it when a filter changes:
  ./make_dsd_filter_tables.py > dsd_filter_tables.h
"""
import numpy
from scipy.signal import remez


def first_stage(taps, pass_edge, stop_edge, stop_weight):
    """Equiripple low-pass at 2,822,400 Hz, gain 2^28."""
    dsd_rate = 2822400
    h = remez(taps, [0, pass_edge, stop_edge, dsd_rate / 2], [1, 0],
              weight=[1, stop_weight], fs=dsd_rate, grid_density=16, maxiter=100)
    return h * 2**28


def half_band(taps, pass_edge):
    """The even taps of an equiripple half-band filter, gain 2^31. Its centre
    tap is 2^30 and all other odd taps are 0. pass_edge is a part of the rate."""
    g = remez((taps + 1) // 2, [0, 2 * pass_edge], [1], fs=1, grid_density=16)
    return g / 2 * 2**31


def print_table(comment, name, taps):
    half = [str(round(x)) for x in taps[:len(taps) // 2]]
    print(f"\n// {comment}\ninline constexpr int32_t {name}[] = {{")
    line = "   "
    for number in half:
        if len(line) + len(number) + 2 > 100:
            print(line)
            line = "   "
        line += f" {number},"
    print(f"{line}\n}};")


print("""// Filters that turn one-bit audio into PCM, made by make_dsd_filter_tables.py.
//
// All are symmetric: only the first half of each is listed.
#pragma once

#include <cstdint>

namespace playcore {""")
print_table("160 taps, 16 bits in for each sample out. Gain 2^28.",
            "kDsdLowPassBy16", first_stage(160, 20000, 152400, 23))
print_table("80 taps, 8 bits in for each sample out. Gain 2^28.",
            "kDsdLowPassBy8", first_stage(80, 40000, 304600, 23.05))
print_table("Half-band, 27 taps: the 14 that are not 0 beside the centre of 2^30. Gain 2^31.",
            "kDsdHalfBand27", half_band(27, 24000 / 176400))
print_table("Half-band, 151 taps: the 76 that are not 0 beside the centre of 2^30. Gain 2^31.",
            "kDsdHalfBand151", half_band(151, 20000 / 88200))
print("\n}  // namespace playcore")
