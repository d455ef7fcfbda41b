import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { failureSentence } from '../frame/reports.ts';

type Answer = Awaited<ReturnType<typeof desktop.voices.list>>;

interface Known {
  /** The person's own first, then those that everybody has. */
  voices: readonly Voice[];
  /** By type, the page after the last one that was read. */
  next: Record<string, string | null>;
  /** Why nothing, or not all, could be read. `of`: the type whose next page it was. */
  refusal?: Extract<Answer, { at: 'refused' }> & { of?: string };
  /** Some of those that everybody has could not be read. */
  warning?: string | undefined;
}

const nothing: Known = { voices: [], next: {} };

/** How often, and how soon, a voice that is being made is looked at again. */
const mostLooks = 12;
const firstPauseMs = 4_000;
const growth = 1.5;

const isMade = ({ preview_audio_url: sample, status, type }: Voice) =>
  type !== 'private' || status === 'FAILED' || (status === 'ACTIVE' && sample !== undefined);

/** Each once, where it stood, as it was told last. */
const joined = (before: readonly Voice[], now: readonly Voice[]) => [
  ...new Map([...before, ...now].map((voice) => [voice.voice_id, voice])).values(),
];

/** Voices that films can speak with, page after page. They are read once they are `wanted`. */
export function useVoices(wanted = true) {
  const [known, setKnown] = useState<Known>();
  const [turn, setTurn] = useState(0);
  const [lastRead, setLastRead] = useState(-1);
  /** What was asked before the list was begun anew is of no use. */
  const latest = useRef(0);
  const reading = useRef(new Set<string>());
  const again = () => setTurn((before) => before + 1);

  function take(answer: Answer, of?: string) {
    setKnown((before) => {
      const { next, voices } = (of === undefined ? undefined : before) ?? nothing;
      if (answer.at === 'refused') return { next, voices, refusal: { ...answer, ...(of && { of }) } };
      return { voices: joined(voices, answer.value), next: { ...next, ...answer.next }, warning: answer.warning };
    });
  }
  const ask = async (page: { type?: string; token?: string }): Promise<Answer> =>
    desktop.voices
      .list(page)
      .catch((failure: unknown): Answer => ({ at: 'refused', message: failureSentence(failure) }));

  useEffect(() => {
    if (!wanted) return;
    const mine = (latest.current += 1);
    void ask({}).then((answer) => {
      if (mine !== latest.current) return;
      take(answer);
      setLastRead(turn);
    });
    return () => void (latest.current += 1);
  }, [turn, wanted]);

  const isRefused = known?.refusal !== undefined;
  const readAgain = useEffectEvent((hasKey: boolean) => hasKey && isRefused && again());
  useEffect(() => desktop.zentrikKey.onChanged((hasKey) => readAgain(hasKey)), []);

  const making = (known?.voices ?? []).flatMap((voice) => (isMade(voice) ? [] : voice.voice_id)).join();
  /** The first page alone: which ones were read stays as it is. */
  const look = useEffectEvent(async () => {
    const answer = await ask({ type: 'private' });
    if (answer.at === 'ready')
      setKnown((before) => before && { ...before, voices: joined(before.voices, answer.value) });
  });
  useEffect(() => {
    if (!making) return;
    let [looks, pause] = [0, firstPauseMs];
    let timer = setTimeout(tick, pause);
    function tick() {
      if (!document.hidden) {
        looks += 1;
        pause *= growth;
        void look();
      }
      if (looks < mostLooks) timer = setTimeout(tick, pause);
    }
    return () => clearTimeout(timer);
  }, [making]);

  /** The next page of one type; asked for twice at once, it is read once. */
  async function more(type: string) {
    const token = known?.next[type];
    if (!token || reading.current.has(token)) return;
    const mine = latest.current;
    reading.current.add(token);
    const answer = await ask({ type, token });
    reading.current.delete(token);
    if (mine === latest.current) take(answer, type);
  }
  /** `isReading`: from its beginning. */
  return { known, again, more, isReading: wanted && lastRead !== turn };
}

export type VoiceList = ReturnType<typeof useVoices>;
