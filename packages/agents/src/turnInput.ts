/** Standing instructions for an engine that has no other place for them. */
function withRules(rules: string | undefined, text: string): string {
  return rules ? `<app_rules>\n${rules}\n</app_rules>\n\n${text}` : text;
}

/** Engines whose command line takes the standing instructions; the others read them before the first words. */
const takesSystem = new Set(['claude', 'codex', 'grok']);

/** What an engine reads on its standard input. Claude Code's turns are written by the chat process. */
export function turnInput(engine: string, text: string, rules?: string): string {
  const words = takesSystem.has(engine) ? text : withRules(rules, text);
  if (engine === 'agy') return `${JSON.stringify({ event: 'user', message: { content: words } })}\n`;
  return engine === 'grok' ? '' : words;
}
