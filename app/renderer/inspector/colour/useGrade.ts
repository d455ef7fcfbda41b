import {
  changeVnaColorGrading,
  resolveVnaColorGradingVariables,
  serializeVnaColorGrading,
} from '@vantora/core/grading/gradeText.ts';
import { normalizeVnaColorGrading, readGrade, type ColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { fileOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { useVariables } from '../variables/useVariables.ts';

/** Changes nothing: what a picture has that was never graded. */
const neutral = normalizeVnaColorGrading({})!;

const recordOf = (grade: ColorGrading) => JSON.parse(serializeVnaColorGrading(grade)) as Record<string, unknown>;

interface Coming {
  grade: ColorGrading;
  shown: ColorGrading;
  /** What the attribute said. */
  before: string;
}

/** The chosen picture's grade. What is tried out is seen at once, and written when the hand lets go. */
export function useGrade() {
  const { edits, player } = useFilm();
  const { clip, selection } = useChosen();
  const { handle } = selection;
  const text = (clip ? clip.colorGrading : selection.dataAttributes['color-grading']) ?? '';
  const declared = useVariables(fileOf(selection))?.declarations;
  const { isOff, written } = useMemo(() => {
    const valueOf = (name: string) => String(declared?.find(({ id }) => id === name)?.default ?? '');
    const read = readGrade(resolveVnaColorGradingVariables(text, valueOf));
    return {
      isOff: read?.enabled === false,
      written: normalizeVnaColorGrading({ ...read, enabled: true }) ?? neutral,
    };
  }, [text, declared]);
  const [tried, setTried] = useState<ColorGrading>();
  /** On its way into the file. Until the film tells of it, nothing older may be seen again. */
  const [coming, setComing] = useState<Coming>();
  const latest = useRef<Coming>(undefined);
  const [kept, setKept] = useState<Coming>();
  /** What the film shows in the place of what is written. */
  const worn = useRef<ColorGrading>(undefined);
  const saved = coming?.grade ?? written;

  /** All go the same way, so that the last one is also the last to arrive. */
  function wear(grade: ColorGrading | undefined, effect?: string) {
    worn.current = grade;
    void player.link()?.requestNewest('tried grade', 'grade', handle, grade ? recordOf(grade) : null, effect);
  }
  const leaveAtEnd = useEffectEvent(() => {
    if (worn.current) wear(undefined);
  });
  useEffect(() => () => leaveAtEnd(), []);

  async function write(grade: ColorGrading, shown: ColorGrading, save: () => Saved) {
    const own = { grade, shown, before: text };
    latest.current = own;
    setComing(own);
    setTried(undefined);
    wear(shown);
    const { status } = await save();
    if (status === 'saved') setKept(own);
    else release(own);
  }
  function release(own: Coming) {
    if (latest.current !== own) return;
    latest.current = undefined;
    setComing(undefined);
    if (worn.current === own.shown) wear(undefined);
  }
  const releaseKept = useEffectEvent(release);
  useEffect(() => {
    if (kept && kept.before !== text) releaseKept(kept);
  }, [kept, text]);

  return {
    /** As it is seen now. */
    grade: tried ?? saved,
    saved,
    isGraded: serializeVnaColorGrading(saved) !== '{}',
    /** It is kept, and not seen. */
    isOff,
    show(grade: ColorGrading) {
      setTried(grade);
      wear(grade);
    },
    /** Under the pointer: the controls stay as they are. `effect` comes and goes meanwhile. */
    tryOn: (grade: ColorGrading, effect?: string) => wear(grade, effect),
    leave() {
      setTried(undefined);
      wear(latest.current?.shown);
    },
    /** `shown`: what the film is told meanwhile, which reads addresses as its own page would. */
    commit: (grade: ColorGrading, shown = grade) =>
      write(grade, shown, () => edits.onCommitColorGrading((text) => changeVnaColorGrading(text, saved, grade))),
    /** With a colour table of the person's own. */
    addLut: (file: File) =>
      edits.importLut(file, (text, src) =>
        changeVnaColorGrading(text, saved, { ...saved, lut: { src, intensity: 1 } }),
      ),
    /** Takes it off, or puts it on again. */
    switchOff: (off: boolean) =>
      write(saved, off ? neutral : saved, () =>
        edits.onCommitColorGrading((text) => {
          const kept = changeVnaColorGrading(text, saved, saved);
          return off ? JSON.stringify({ ...(JSON.parse(kept) as object), enabled: false }) : kept;
        }),
      ),
  };
}

export type Grade = ReturnType<typeof useGrade>;
