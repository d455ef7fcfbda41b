/** A line as it may be shown: the key that opens this app to others stays out of sight, wherever the line comes from. */
export const withoutKey = (line: string): string => line.replaceAll(/(token=)[^\s&"'•]+/g, '$1••••••');
