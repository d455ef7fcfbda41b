/** Code pages in which programs on Windows may still write, by language. */
const legacyPages: Record<string, string> = {
  ja: 'shift_jis',
  ko: 'euc-kr',
  ru: 'ibm866',
  uk: 'ibm866',
  be: 'ibm866',
};

function legacyPageOf(platform: string, localeNow: () => string): string | undefined {
  if (platform !== 'win32') return undefined;
  const [language, ...rest] = localeNow().toLowerCase().split(/[-_]/);
  if (language !== 'zh') return legacyPages[language ?? ''];
  return rest.some((part) => ['tw', 'hk', 'mo', 'hant'].includes(part)) ? 'big5' : 'gbk';
}

/** Decodes a program's error output: UTF-8 until the first piece that is none, from there on the system's code page. */
export function createStderrReader(
  platform: string = process.platform,
  /** The first question for it takes a twentieth of a second. */
  localeNow = () => Intl.DateTimeFormat().resolvedOptions().locale,
): (chunk: Uint8Array) => string {
  let decoder = new TextDecoder('utf-8', { fatal: true });
  return (chunk) => {
    try {
      return decoder.decode(chunk, { stream: true });
    } catch {
      decoder = new TextDecoder(legacyPageOf(platform, localeNow) ?? 'utf-8');
      return decoder.decode(chunk, { stream: true });
    }
  };
}

/**
 * A launcher says on its error output how far its start has come, a line each: "vantora-start: STAGE". The stage
 * "spoke" says that the agent behind it is at work.
 */
export function createStageReader(): (text: string) => { stage?: string; hasSpoken: boolean } {
  let rest = '';
  let stage: string | undefined;
  return (text) => {
    const lines = (rest + text).split('\n');
    rest = lines.pop()!.slice(0, 200);
    const named = lines.flatMap((line) => /^vantora-start: ([a-z-]{1,40})\s*$/.exec(line)?.[1] ?? []);
    stage = named.at(-1) ?? stage;
    return { stage, hasSpoken: named.includes('spoke') };
  };
}
