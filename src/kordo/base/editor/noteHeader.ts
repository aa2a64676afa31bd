/**
 * Draws the note's title row; filled in by the shell. Without an answer it shows where the host wants it: a
 * picture of the note has it in any case.
 */
export const noteHeader: { mount?: (isShown?: boolean) => void } = {};
