import {
  changeVnaColorGrading,
  resolveVnaColorGradingVariables,
  serializeVnaColorGrading,
} from '@vantora/core/grading/gradeText.ts';
import { normalizeVnaColorGrading, readGrade, type ColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { fileOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { useVariables } from '../variables/useVariables.ts';

/** Changes nothing: what a picture has that was never graded. */
const neutral = normalizeVnaColorGrading({})!;

const recordOf = (grade: ColorGrading) => JSON.parse(serializeVnaColorGrading(grade)) as Record<string, unknown>;

/** The chosen picture's grade. What is tried out is seen at once, and written when the hand lets go. */
export function useGrade() {
  const { edits, player } = useFilm();
  const { clip, selection } = useChosen();
  const { handle } = selection;
  const text = (clip ? clip.colorGrading : selection.dataAttributes['color-grading']) ?? '';
  const declared = useVariables(fileOf(selection))?.declarations;
  const { isOff, saved } = useMemo(() => {
    const valueOf = (name: string) => String(declared?.find(({ id }) => id === name)?.default ?? '');
    const written = readGrade(resolveVnaColorGradingVariables(text, valueOf));
    return {
      isOff: written?.enabled === false,
      saved: normalizeVnaColorGrading({ ...written, enabled: true }) ?? neutral,
    };
  }, [text, declared]);
  const [tried, setTried] = useState<ColorGrading>();
  /** What the film shows in the place of what is written. */
  const worn = useRef<ColorGrading>(undefined);
  /** On its way into the file: until it is there, nothing older may be seen again. */
  const writing = useRef<ColorGrading>(undefined);

  /** All go the same way, so that the last one is also the last to arrive. */
  function wear(grade: ColorGrading | undefined, effect?: string) {
    worn.current = grade;
    void player.link()?.requestNewest('tried grade', 'grade', handle, grade ? recordOf(grade) : null, effect);
  }
  function show(grade: ColorGrading) {
    setTried(grade);
    wear(grade);
  }
  function leave() {
    setTried(writing.current);
    wear(writing.current);
  }
  const leaveAtEnd = useEffectEvent(() => {
    if (worn.current) wear(undefined);
  });
  useEffect(() => () => leaveAtEnd(), []);

  async function write(grade: ColorGrading, save: () => Promise<unknown>) {
    show(grade);
    writing.current = grade;
    await save();
    if (writing.current !== grade) return;
    writing.current = undefined;
    if (worn.current === grade) leave();
  }

  return {
    /** As it is seen now. */
    grade: tried ?? saved,
    saved,
    isGraded: serializeVnaColorGrading(saved) !== '{}',
    /** It is kept, and not seen. */
    isOff,
    show,
    /** Under the pointer: the controls stay as they are. `effect` comes and goes meanwhile. */
    tryOn: (grade: ColorGrading, effect?: string) => wear(grade, effect),
    leave,
    /** `shown`: what the film is told meanwhile, which reads addresses as its own page would. */
    commit: (grade: ColorGrading, shown = grade) =>
      write(shown, () => edits.onCommitColorGrading((text) => changeVnaColorGrading(text, saved, grade))),
    /** With a colour table of the person's own. */
    addLut: (file: File) =>
      edits.importLut(file, (text, src) =>
        changeVnaColorGrading(text, saved, { ...saved, lut: { src, intensity: 1 } }),
      ),
    /** Takes it off, or puts it on again. */
    switchOff: (off: boolean) =>
      write(off ? neutral : saved, () =>
        edits.onCommitColorGrading((text) => {
          const kept = changeVnaColorGrading(text, saved, saved);
          return off ? JSON.stringify({ ...(JSON.parse(kept) as object), enabled: false }) : kept;
        }),
      ),
  };
}

export type Grade = ReturnType<typeof useGrade>;
