/** What a film's scripts do past the film's clock and its sound, so that no video has it as it is meant. */
export interface OwnWays {
  makesSound: boolean;
  drawsInWorkers: boolean;
}

export type ToldWays = OwnWays & { lostLetters: string[] };

type Method = (this: unknown, ...given: unknown[]) => unknown;

export function hearOwnWays(): OwnWays {
  const heard: OwnWays = { makesSound: false, drawsInWorkers: false };
  const listen = (owner: object, name: string, way: keyof OwnWays) => {
    const methods = owner as Record<string, Method | undefined>;
    const method = methods[name];
    if (!method) return;
    methods[name] = function (...given) {
      heard[way] = true;
      return method.apply(this, given);
    };
  };
  listen(AudioScheduledSourceNode.prototype, 'start', 'makesSound');
  listen(AudioBufferSourceNode.prototype, 'start', 'makesSound'); // has one of its own
  if ('speechSynthesis' in window) listen(SpeechSynthesis.prototype, 'speak', 'makesSound');
  listen(HTMLCanvasElement.prototype, 'transferControlToOffscreen', 'drawsInWorkers');
  return heard;
}
