import { factsOf } from './engines.ts';

/** Standing instructions for an engine that has no other place for them. */
function withRules(rules: string | undefined, text: string): string {
  return rules ? `<app_rules>\n${rules}\n</app_rules>\n\n${text}` : text;
}

/** What an engine reads on its standard input. Claude Code's turns are written by the chat process. */
export function turnInput(engine: string, text: string, rules?: string): string {
  const words = factsOf(engine)?.takesRules ? text : withRules(rules, text);
  if (engine === 'agy') return `${JSON.stringify({ event: 'user', message: { content: words } })}\n`;
  return engine === 'grok' ? '' : words;
}
