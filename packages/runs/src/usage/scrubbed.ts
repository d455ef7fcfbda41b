/** A short word of a program; anything else may be the person's. */
export const scrubbedCode = (code: string) => (/^[\w.:-]{1,80}$/.test(code) ? code : 'other');

/** Words of a program without what they quote: addresses, paths, names in quotes, long ids. */
export function scrubbedMessage(message: string): string {
  return message
    .replaceAll(/\b\w+:\/\/\S+|\S+@\S+\.\w+|(?:[A-Za-z]:|~)?(?:[/\\][^\s/\\]+){2,}|"[^"]*"|“[^”]*”|[\w-]{24,}/g, '…')
    .slice(0, 300);
}
