/** What a film's scripts do past the film's sound, so that no video has it as it is meant. */
export interface OwnWays {
  makesSound: boolean;
}

export type ToldWays = OwnWays & { lostLetters: string[] };

type Method = (this: unknown, ...given: unknown[]) => unknown;

export function hearOwnWays(): OwnWays {
  const heard: OwnWays = { makesSound: false };
  const listen = (owner: object, name: string) => {
    const methods = owner as Record<string, Method | undefined>;
    const method = methods[name];
    if (!method) return;
    methods[name] = function (...given) {
      heard.makesSound = true;
      return method.apply(this, given);
    };
  };
  listen(AudioScheduledSourceNode.prototype, 'start');
  listen(AudioBufferSourceNode.prototype, 'start'); // has one of its own
  if ('speechSynthesis' in window) listen(SpeechSynthesis.prototype, 'speak');
  return heard;
}
