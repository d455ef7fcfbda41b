/**
 * Animations of a film whose words are cut. Those that would begin within time that the film leaves out stand in the script
 * as a remark, in their own place, so that they can come back as they were written:
 *
 *   /*words-cut t3: tl.to("#title", { opacity: 0 }, 5.2);*\/ tl.set("#title", { opacity: 0 }, 5);/*words-end*\/
 *
 * Behind the remark stands what is left of them at the cut: an element is then as it would have been after that time.
 */
import type { MemberExpression } from 'acorn';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { endValuesOf, spanOf } from '../gsap/cutTweens.ts';
import { methodStart } from '../gsap/locateTweens.ts';
import { patchScript, setPosition, type ScriptPatch } from '../gsap/scriptPatch.ts';
import type { LocatedTween } from '../gsap/types.ts';
import { hasFollowers } from '../gsap/writeTweens.ts';
import { recordText, textLiteral } from '../gsap/writtenForms.ts';
import { tidy, type Clock } from './hiddenTime.ts';
import { REMARK_END, remarksIn } from './remarks.ts';

export interface CutScriptParts {
  /** Before and after the edit. */
  before: Clock;
  after: Clock;
  /** When the tweens in remarks begin on the whole clock, by their key. */
  remembered: ReadonlyMap<string, Seconds>;
  /** The number of the first new key. */
  firstKey: number;
  /** The element that a tween moves at a second of the whole clock: clips are cut into pieces. */
  targetAt: (selector: string, whole: Seconds) => string;
  /** Whether there is anything left to see of an element. */
  isShown: (selector: string) => boolean;
}

export interface CutScript {
  script: string;
  remembered: Map<string, Seconds>;
}

const OPENING = '/*words-cut ';

const asRemark = (text: string) => text.replaceAll('*/', String.raw`*\/`);
const fromRemark = (text: string) => text.replaceAll(String.raw`*\/`, '*/');

export function cutScript(script: string, parts: CutScriptParts): CutScript {
  const remembered = new Map<string, Seconds>();
  const { text: whole, returned } = withoutRemarks(script, parts.remembered);
  const cut = patchScript(whole, (patch) => {
    for (const tween of patch.parse.located) {
      const { animation, call } = tween;
      if (typeof animation.position !== 'number' || animation.implicitPosition || animation.global) continue;
      const known = returned.find(({ from, to }) => from <= methodStart(call) && call.node.end <= to);
      const at = known?.whole ?? parts.before.wholeStart(animation.position);
      const selector = parts.targetAt(animation.targetSelector, at);
      const moment = parts.after.filmStart(at);
      const place = moment.cut && placeOf(tween);
      if (moment.cut && place) {
        const key = `t${parts.firstKey + remembered.size}`;
        remembered.set(key, at);
        const unseen = moment.cut.to - at;
        const left = whatIsLeft(patch, tween, {
          selector,
          at: tidy(moment.at),
          unseen,
          isChained: place.isChained,
          parts,
        });
        // The piece that it moves now may be joined to the first one before this comes back.
        const target = call.node.arguments[0]!;
        const first = targetText(patch, tween, parts.targetAt(animation.targetSelector, -Infinity));
        const own = whole.slice(place.start, target.start) + first + whole.slice(target.end, place.end);
        const remark = `${OPENING}${key}: ${asRemark(own)}*/`;
        patch.text.overwrite(place.start, place.end, remark + left + REMARK_END);
        continue;
      }
      if (selector !== animation.targetSelector) {
        const target = call.node.arguments[0]!;
        patch.text.overwrite(target.start, target.end, targetText(patch, tween, selector));
      }
      const position = tidy(moment.at);
      if (Math.abs(position - animation.position) > 1e-7) setPosition(patch, call, position);
    }
    return true;
  });
  return { script: cut, remembered };
}

/** The script with everything in it, and where what was in a remark stands now. */
function withoutRemarks(script: string, remembered: ReadonlyMap<string, Seconds>) {
  const returned: { from: number; to: number; whole: Seconds }[] = [];
  let [text, end] = ['', 0];
  for (const remark of remarksIn(script, OPENING)) {
    const colon = remark.text.indexOf(': ');
    const whole = remembered.get(remark.text.slice(0, colon));
    if (whole === undefined) continue; // nobody knows any more when it was
    text += script.slice(end, remark.start);
    const from = text.length;
    text += fromRemark(remark.text.slice(colon + 2, remark.text.indexOf('*/')));
    returned.push({ from, to: text.length, whole });
    end = remark.end;
  }
  return { text: text + script.slice(end), returned };
}

interface Place {
  start: number;
  end: number;
  /** Other calls stand in the same chain. */
  isChained: boolean;
}

/** What a remark can be put around; null for the only statement of a loop or an "if" without braces. */
function placeOf({ call: { node, ancestors } }: LocatedTween): Place | null {
  const [around, parent] = ancestors.slice(-3, -1);
  if (node.callee.type !== 'MemberExpression') return null;
  const { object } = node.callee;
  if (parent?.type !== 'ExpressionStatement' || object.type === 'CallExpression')
    return { start: object.end, end: node.end, isChained: true };
  const isAlone = around?.type !== 'Program' && around?.type !== 'BlockStatement';
  return isAlone ? null : { start: parent.start, end: parent.end, isChained: false };
}

interface Left {
  selector: string;
  at: Seconds;
  /** So long it would play within the cut. */
  unseen: Seconds;
  isChained: boolean;
  parts: CutScriptParts;
}

/** An animation that goes on behind the cut is seen from there on; of any other only where it has led to. */
function whatIsLeft({ script, parse }: ScriptPatch, tween: LocatedTween, left: Left): string {
  const { selector, at, unseen, isChained, parts } = left;
  const { call, animation } = tween;
  const { start, end } = spanOf(animation);
  const { object } = call.node.callee as MemberExpression;
  const written = (method: string, given: string[]) => {
    const text = `.${method}(${[textLiteral(selector), ...given, String(at)].join(', ')})`;
    return isChained ? text : `${script.slice(object.start, object.end)}${text};`;
  };
  if ((end - start > unseen + SAME_MOMENT && parts.isShown(selector)) || hasFollowers(parse.located, tween)) {
    const given = [call.fromArg, call.varsArg].filter((node) => node !== undefined);
    return written(
      animation.method,
      given.map((node) => script.slice(node.start, node.end)),
    );
  }
  const values = animation.method === 'from' ? {} : endValuesOf(animation);
  return Object.keys(values).length > 0 && parts.isShown(selector) ? written('set', [recordText(values)]) : '';
}

/** As it is written, or in the quotes that the author has used. */
function targetText({ script }: ScriptPatch, { call, animation }: LocatedTween, selector: string): string {
  const target = call.node.arguments[0]!;
  const written = script.slice(target.start, target.end);
  if (selector === animation.targetSelector) return written;
  const [quote = ''] = written;
  return /["'`]/.test(quote) && !/["'`\\]/.test(selector) ? quote + selector + quote : textLiteral(selector);
}
