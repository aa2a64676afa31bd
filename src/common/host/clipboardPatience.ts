/** So long, in milliseconds, a host takes at most to fetch what was copied, or to bring what it was asked to paste. */
export const clipboardPatience = 10_000;
