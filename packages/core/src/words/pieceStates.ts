/**
 * A clip that was zoomed in is still so in its next piece, which no tween of the first one reaches: each piece is given
 * what has happened to the clip before it begins. All of that stands in one place of the script, and is written anew
 * with every edit.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { endValuesOf, isPlain, spanOf } from '../gsap/cutTweens.ts';
import { indentAt, patchScript } from '../gsap/scriptPatch.ts';
import type { LocatedTween, TweenValues } from '../gsap/types.ts';
import { behindRemark, creationStatement } from '../gsap/writeTweens.ts';
import { recordText, textLiteral } from '../gsap/writtenForms.ts';
import { tidy, type Clock } from './hiddenTime.ts';
import { REMARK_END, remarksIn } from './remarks.ts';

/** What is shown of a clip, in order. */
export interface ShownPiece {
  selector: string;
  /** Its first moment in the film, and where that is on the whole clock. */
  start: Seconds;
  whole: Seconds;
}

const OPENING = '/*words-pieces*/';

/** With the lines that they stand on. */
export function withoutPieceStates(script: string): string {
  let [text, end] = ['', 0];
  for (const state of remarksIn(script, OPENING)) {
    const before = script.slice(end, state.start);
    const line = before.lastIndexOf('\n');
    text += line !== -1 && before.slice(line).trim() === '' ? before.slice(0, line) : before;
    end = state.end;
  }
  return text + script.slice(end);
}

export function withPieceStates(script: string, clips: readonly ShownPiece[][], clock: Clock): string {
  if (clips.length === 0) return script;
  return patchScript(script, ({ parse, text, script: written }) => {
    const creation = creationStatement(parse);
    const lines = clips.flatMap((pieces) => {
      const own = new Set(pieces.map(({ selector }) => selector));
      const tweens = parse.located.filter(({ animation }) => own.has(animation.targetSelector));
      return tweens.length === 0 ? [] : pieces.slice(1).flatMap((piece) => stateOf(piece, tweens));
    });
    if (!creation || lines.length === 0) return false;
    const block = `\n${indentAt(written, creation.start)}${OPENING} ${lines.join(' ')} ${REMARK_END}`;
    text.appendLeft(behindRemark(written, creation.end), block);
    return true;

    function stateOf(piece: ShownPiece, tweens: readonly LocatedTween[]): string[] {
      const wholeOf = ({ animation }: LocatedTween) =>
        animation.global ? -Infinity : clock.wholeStart(spanOf(animation).start);
      const before = tweens
        .filter((tween) => tween.animation.targetSelector !== piece.selector && wholeOf(tween) < piece.whole)
        .toSorted((a, b) => wholeOf(a) - wholeOf(b));
      const isOver = (tween: LocatedTween) => {
        const { start, end } = spanOf(tween.animation);
        return wholeOf(tween) + end - start <= piece.whole + SAME_MOMENT;
      };
      const target = textLiteral(piece.selector);
      if (before.every((tween) => isOver(tween) && isPlain(tween, endValuesOf(tween.animation)))) {
        const state: TweenValues = {};
        for (const { animation } of before)
          if (animation.method !== 'from') Object.assign(state, endValuesOf(animation));
        return Object.keys(state).length > 0 ? [`${parse.timelineVar}.set(${target}, ${recordText(state)}, 0);`] : [];
      }
      // It goes through all of it once more, unseen until its time comes.
      return before.map((tween) => {
        const { call, animation } = tween;
        const given = [call.fromArg, call.varsArg].filter((node) => node !== undefined);
        const values = given.map((node) => written.slice(node.start, node.end));
        const at = animation.global ? 0 : Math.max(0, tidy(piece.start - (piece.whole - wholeOf(tween))));
        return `${parse.timelineVar}.${animation.method}(${[target, ...values, at].join(', ')});`;
      });
    }
  });
}
