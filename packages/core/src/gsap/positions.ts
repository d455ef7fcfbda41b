/** When tweens begin, following each other as the timeline library places them. */
import type { AnyNode, CallExpression } from 'acorn';
import { ancestor } from 'acorn-walk';
import { evaluateLiteralNode } from './evaluate.ts';
import { isTweenValue } from './keyframes.ts';
import { isOnTimeline, type ReadScript } from './locateTweens.ts';
import { DEFAULT_TWEEN_SECONDS, RAW_PREFIX, type GsapAnimation } from './types.ts';

export interface GsapLabel {
  name: string;
  /** Seconds. */
  position: number;
}

export interface PlacedLabel {
  name: string;
  /** {@link RAW_PREFIX} where it is worked out as the script runs. */
  position: number | string | undefined;
  /** Offset of the call in the script. */
  at: number;
  call: CallExpression;
  /** The statement that is nothing but this call. */
  statement: AnyNode | null;
}

export function readLabels({ ast, script, timeline, declarations }: ReadScript): PlacedLabel[] {
  const labels: PlacedLabel[] = [];
  ancestor(ast, {
    CallExpression(node, _, ancestors) {
      const { callee, arguments: given } = node;
      if (callee.type !== 'MemberExpression' || callee.property.type !== 'Identifier') return;
      if (callee.property.name !== 'addLabel' || !isOnTimeline(callee.object, script, timeline)) return;
      const parent = ancestors.at(-2);
      const isAlone = parent?.type === 'ExpressionStatement' && callee.object.type !== 'CallExpression';
      const name = given[0]?.type === 'Literal' ? given[0].value : undefined;
      const position = evaluateLiteralNode(given[1], declarations.names);
      if (typeof name !== 'string') return;
      labels.push({
        name,
        position: isTweenValue(position) ? position : given[1] && RAW_PREFIX,
        at: callee.property.start,
        call: node,
        statement: isAlone ? parent : null,
      });
    },
  });
  return labels.toSorted((a, b) => a.at - b.at);
}

/** Fills `resolvedStart`. `at` is the offset of each tween's call, in order. */
export function resolveStarts(tweens: { animation: GsapAnimation; at: number }[], labels: PlacedLabel[]): void {
  const times = new Map<string, number>();
  const waiting = [...labels];
  let end = 0;
  let previous = { start: 0, end: 0 };
  let known = true; // Once one place in the row cannot be told, neither can those that follow it.

  const placeLabels = (before: number) => {
    while (waiting[0] && waiting[0].at < before) {
      const { name, position } = waiting.shift()!;
      if (typeof position === 'number') times.set(name, Math.max(0, position));
      else if (position === RAW_PREFIX) times.delete(name);
      else if (known) times.set(name, Math.max(0, positionOf(position ?? '', times, end, previous) ?? end));
    }
  };

  for (const { animation, at } of tweens) {
    placeLabels(at);
    if (animation.global) {
      animation.resolvedStart = 0;
      continue;
    }
    const { position } = animation;
    const start =
      known || (typeof position === 'number' && !animation.implicitPosition)
        ? animation.implicitPosition
          ? end
          : positionOf(position, times, end, previous)
        : null;
    if (start === null || animation.durationUnresolved) known = false;
    if (start === null) continue;
    animation.resolvedStart = Math.max(0, start);
    const begins = animation.resolvedStart + (animation.inspectionTiming?.delay ?? 0);
    previous = { start: begins, end: begins + lengthOf(animation) };
    end = Math.max(end, previous.end);
  }
  placeLabels(Infinity);
}

/** An endless repeat counts once: the film does not wait for it. */
function lengthOf({ method, duration, inspectionTiming }: GsapAnimation): number {
  const once = method === 'set' ? 0 : (duration ?? DEFAULT_TWEEN_SECONDS);
  return once + Math.max(0, inspectionTiming?.repeat ?? 0) * (once + (inspectionTiming?.repeatDelay ?? 0));
}

/** The tween that was put on the timeline last, which need not be the one that ends last. */
type Previous = { start: number; end: number };

function positionOf(position: number | string, labels: Map<string, number>, end: number, previous: Previous) {
  if (typeof position === 'number') return position;
  if (position.startsWith(RAW_PREFIX)) return null;
  const [, label = '', offset = ''] = /^\s*(.*?)\s*(?:([+-]=\s*[\d.]+))?\s*$/.exec(position) ?? [];
  const time = labels.get(label);
  if (time === undefined) return resolvePositionString(position, end, previous);
  return offset === '' ? time : resolvePositionString(offset, time, previous);
}

/** Seconds that a relative position means after a timeline's end and the tween before; null if none. */
function resolvePositionString(text: string, end: number, previous: Previous): number | null {
  const trimmed = text.trim();
  if (trimmed === '') return end;
  const bases: [string, number, 1 | -1][] = [
    ['+=', end, 1],
    ['-=', end, -1],
    ['<', previous.start, 1],
    ['>', previous.end, 1],
  ];
  for (const [sign, base, direction] of bases) {
    if (!trimmed.startsWith(sign)) continue;
    const rest = trimmed
      .slice(sign.length)
      .trim()
      .replace(/^([+-])=/, '$1');
    const offset = rest === '' && sign.length === 1 ? 0 : rest === '' || rest.endsWith('%') ? NaN : Number(rest);
    return Number.isFinite(offset) ? base + direction * offset : null;
  }
  const absolute = Number.parseFloat(trimmed);
  return Number.isFinite(absolute) ? absolute : null;
}
