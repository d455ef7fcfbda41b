/**
 * Puts a count before its noun, with an "s" unless it is 1: "0 clips", "1 clip".
 */
export const countOf = (count: number, one: string): string => `${count} ${one}${count === 1 ? '' : 's'}`;
