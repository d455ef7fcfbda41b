import { serializeVnaColorGrading } from '@vantora/core/grading/gradeText.ts';
import { normalizeVnaColorGrading, type ColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { useEffect, useEffectEvent, useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';

/** Changes nothing: what a picture has that was never graded. */
const neutral = normalizeVnaColorGrading({})!;

export const recordOf = (grade: ColorGrading) => JSON.parse(serializeVnaColorGrading(grade)) as Record<string, unknown>;

/** The chosen picture's grade. What is tried out is seen at once, and written when the hand lets go. */
export function useGrade() {
  const { edits, player } = useFilm();
  const { clip, selection } = useChosen();
  const { handle } = selection;
  const written = clip ? clip.colorGrading : selection.dataAttributes['color-grading'];
  const [tried, setTried] = useState<ColorGrading>();
  const saved = normalizeVnaColorGrading(written ?? '') ?? neutral;

  /** All go the same way, so that the last one is also the last to arrive. */
  const wear = (grade: ColorGrading | null, effect?: string) =>
    player.link()?.requestNewest('tried grade', 'grade', handle, grade && recordOf(grade), effect);

  function leave() {
    setTried(undefined);
    void wear(null);
  }
  const leaveAtEnd = useEffectEvent(() => void (tried && wear(null)));
  useEffect(() => () => leaveAtEnd(), []);

  return {
    /** As it is seen now. */
    grade: tried ?? saved,
    saved,
    isGraded: written !== undefined && serializeVnaColorGrading(saved) !== '{}',
    show(grade: ColorGrading) {
      setTried(grade);
      void wear(grade);
    },
    /** Under the pointer: the controls stay as they are. `effect` comes and goes meanwhile. */
    tryOn: (grade: ColorGrading, effect?: string) => void wear(grade, effect),
    leave,
    async commit(grade: ColorGrading) {
      setTried(grade);
      void wear(grade);
      await edits.onCommitColorGrading(recordOf(grade));
      leave();
    },
  };
}

export type Grade = ReturnType<typeof useGrade>;
