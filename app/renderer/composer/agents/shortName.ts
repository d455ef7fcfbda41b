/** "Claude Code" is Claude to those who work with it. */
export const shortName = (label: string): string => label.replace(/ (?:Code|CLI)$/, '');
