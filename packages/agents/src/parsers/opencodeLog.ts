import type { RunEvent } from '@vantora/studio-contracts/runs/runEvent.ts';

/** A field of a log line, quoted where it has spaces. */
const fieldIn = (line: string, name: string) =>
  new RegExp(`(?:^|\\s)${name.replaceAll('.', '\\.')}=(?:"((?:\\\\.|[^"\\\\])*)"|(\\S*))`)
    .exec(line)
    ?.slice(1)
    .find(Boolean);

const isLog = (line: string) => line.startsWith('timestamp=');

/**
 * OpenCode asks its model again and again after a refusal, and says so in its log alone. `words`: what else stood in the
 * error output.
 */
export function createOpencodeLogReader(): (text: string) => { words: string; events: RunEvent[] } {
  let rest = '';
  let attempt = 0;
  return (text) => {
    const lines = (rest + text).split(/(?<=\n)/);
    rest = isLog(lines.at(-1) ?? '') && !lines.at(-1)!.endsWith('\n') ? lines.pop()! : '';
    // The small model only names the conversation.
    const refused = lines.filter(
      (line) => isLog(line) && fieldIn(line, 'message') === 'stream error' && fieldIn(line, 'small') !== 'true',
    );
    return {
      words: lines.filter((line) => !isLog(line)).join(''),
      events: refused.map((line) => {
        attempt += 1;
        const said = fieldIn(line, 'error.error')?.replace(/^\w*Error: /, '');
        return { type: 'chatter', retry: { attempt, ...(said && { said }) } };
      }),
    };
  };
}
