const longestLine = 8000;
const wrapperFailed = /^[A-Za-z][\w.-]{0,63}: wrapper failed\b/;
const ownWarning = /^desktop-agent(?: bridge)?: (?!refused )/;

const places: [line: RegExp, where: string][] = [
  [wrapperFailed, 'wrapper failed'],
  [/^desktop-agent: (?:background )?job /, 'background job failed'],
  [/^desktop-agent: a correction /, 'steer failed'],
  [/ was not removed:|cleanup failed/, 'cleanup failed'],
  [/attribution/, 'attribution failed'],
  [/^desktop-agent bridge: /, 'bridge failed'],
];

/**
 * Finds the warnings that the app's own code inside an agent prints among that agent's errors. What a run says after the
 * person has changed accounts is not the new one's.
 */
export function runtimeWarnings(report: (warning: { where: string; message: string }) => void, account: () => unknown) {
  const began = account();
  let tail = '';
  let isCut = false;
  return (chunk: string): void => {
    if (account() !== began) return;
    const lines = (tail + chunk).split('\n');
    tail = lines.pop()!;
    for (const message of lines.map((line) => line.replace(/\r$/, ''))) {
      const isWarning =
        !isCut && message.length <= longestLine && (ownWarning.test(message) || wrapperFailed.test(message));
      isCut = false;
      if (isWarning) report({ where: places.find(([line]) => line.test(message))?.[1] ?? 'runtime', message });
    }
    if (tail.length > longestLine) [tail, isCut] = ['', true];
  };
}
