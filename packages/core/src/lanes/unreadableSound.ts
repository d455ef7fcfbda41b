import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseAutomationFile } from './automation.ts';
import { parseChainFile } from './effectChain.ts';

const kinds = new Map([
  [names.effects as string, { parse: parseChainFile, what: 'These effects' }],
  [names.automation as string, { parse: parseAutomationFile, what: 'These curves' }],
]);

/** Why an attribute cannot be changed by hand; nothing for one that can be read, and for all others. */
export function whyUnreadable(name: string, text: string | null | undefined): string | undefined {
  const kind = text ? kinds.get(name) : undefined;
  try {
    kind?.parse(text!);
    return undefined;
  } catch {
    return `${kind!.what} cannot be read, so they stay as they are. Ask the agent to put them right.`;
  }
}

/** The text that a change begins with. What cannot be read counts as nothing elsewhere, and would be written over. */
export function readableText(name: string, text: string | null): string | null {
  const why = whyUnreadable(name, text);
  if (why) throw new Refusal(why);
  return text;
}
