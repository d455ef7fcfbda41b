/** One element as the planners see it: what its file says, beside what runs in the film. */
import { idSelector } from '@vantora/core/contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { flattenExpandedTweens } from '@vantora/core/gsap/flattenTweens.ts';
import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { editTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { editComposition } from '@vantora/sdk/session/compositionSession.ts';
import { domEditToSessionOps } from '@vantora/sdk/session/domEdits.ts';
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { LayerMotion, LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { madeByScript, type Layer } from '../edits/layerSteps.ts';
import type { RefusalDetail } from './handEditRules.data.ts';
import { PlanRefusal } from './planRefusal.ts';
import { readLayerTweens, readPage, valuesNamedBy, type LayerTween } from './layerTweens.ts';

/** A tween that runs, with the call that it comes from where that can be told. */
export interface RunningTween extends LiveTween {
  source: LayerTween | undefined;
}

export const repeats = ({ start, duration, end }: LiveTween): boolean => end - start - duration > 1e-3;

export interface ScriptedLayer extends Omit<LayerMotion, 'tweens'> {
  of: Layer;
  /** What a new tween calls it. */
  selector: string;
  /** The id that it gets with its first tween, where it has none. */
  newId?: string;
  /** In the order of the script. */
  written: LayerTween[];
  /** Those that take time, by their starts. */
  running: RunningTween[];
}

/** For an element that the film does not show. */
export const NO_MOTION: LayerMotion = {
  time: 0,
  tweens: [],
  values: {},
  size: { width: 0, height: 0 },
  ownsTransform: false,
};

export function readScriptedLayer(html: string, of: Layer, { tweens, ...live }: LayerMotion): ScriptedLayer {
  const { source } = readPage(html);
  const element = source.find(of);
  if (!element) throw madeByScript(of);
  const written = readLayerTweens(html, of);
  const id = element.id || freeId(element, (other) => source.page.getElementById(other) !== null);
  return {
    ...live,
    of,
    selector: idSelector(id),
    ...(!element.id && { newId: id }),
    written,
    running: pairTweens(tweens, written),
  };
}

/** Its edit id makes it one of a kind in the other files of the film too. */
function freeId(element: HtmlElement, isTaken: (id: string) => boolean): string {
  let id = `${element.localName}-${element.getAttribute(names.editId)?.replace(/^vna-/, '') ?? 1}`;
  while (isTaken(id)) id += '-2';
  return id;
}

/**
 * Finds the written call of each running tween: the one that starts when it does. Where the text does not tell a start, as
 * after a stagger, the last tween and the last call that are left over belong together.
 */
function pairTweens(tweens: readonly LiveTween[], written: readonly LayerTween[]): RunningTween[] {
  const all = tweens
    .filter(({ duration }) => duration > 0)
    .map((live): RunningTween => ({ ...live, source: undefined }));
  const left = new Set(written.filter(({ method }) => method !== 'set'));
  const namesOf = (tween: LayerTween) => (tween.arcPath ? ['motionPath'] : [...valuesNamedBy(tween)]);
  const fits = (tween: LayerTween, live: LiveTween) => namesOf(tween).every((name) => live.properties.includes(name));
  const beginsWith = ({ resolvedStart = NaN, inspectionTiming }: LayerTween, { start }: LiveTween) =>
    Math.abs(resolvedStart + (inspectionTiming?.delay ?? 0) - start) < 2e-3;

  for (const live of all) {
    const found = [...left].filter((tween) => fits(tween, live) && beginsWith(tween, live));
    live.source = found.toSorted((one, other) => namesOf(other).length - namesOf(one).length)[0];
    left.delete(live.source!);
  }
  for (const tween of left) {
    const [live, other] = all.filter((one) => !one.source && fits(tween, one));
    if (live && !other && [...left].filter((one) => fits(one, live)).length === 1) live.source = tween;
  }
  return all.toSorted((one, other) => one.start - other.start);
}

/** Why a call cannot be changed for this layer alone; null where it can. */
export function whyFixed({ provenance, hasUnresolvedKeyframes, isShared }: LayerTween): RefusalDetail | null {
  if (provenance) return 'unroll-required';
  if (hasUnresolvedKeyframes) return 'unresolved-keyframes';
  return isShared ? 'shared-tween' : null;
}

/** The same for a tween that runs, and the values that are to change in it. */
export function whyNotEditable({ source, properties }: RunningTween, wanted: readonly string[]): RefusalDetail | null {
  if (!source) {
    if (wanted.includes('x')) return 'live-position-no-source-tween';
    return wanted.includes('width') ? 'live-resize-no-source-tween' : 'unresolved-selector';
  }
  const isComputed = computedIn(source, properties).some((name) => wanted.includes(name));
  return whyFixed(source) ?? (isComputed ? 'provenance-runtime-dynamic' : null);
}

/** What a tween changes without its text telling to what. */
export function computedIn(source: LayerTween, properties: readonly string[]): string[] {
  const named = valuesNamedBy(source);
  return properties.filter((name) => (name === 'motionPath' ? !source.arcPath : !named.has(name)));
}

/** What is to be written about one layer. */
export interface LayerPlan {
  layer: Pick<ScriptedLayer, 'of' | 'newId'>;
  changes?: readonly DomEditChange[];
  mutations: readonly GsapMutation[];
}

/** A page with a call for each tween that a loop or a helper makes; loops that do more stay. The film moves as before. */
export const writeLoopsOut = (html: string): string => editTimelineScript(html, flattenExpandedTweens);

/**
 * Plans on a page whose loops and helpers are written out, where the plan is refused for them: then a single one of their
 * tweens can change, and the film moves as before. Answers the page that the plan was made for.
 */
export function planWithLoopsOpen<Plan>(html: string, plan: (html: string) => Plan): { html: string; plan: Plan } {
  try {
    return { html, plan: plan(html) };
  } catch (failure) {
    const isForLoop = failure instanceof PlanRefusal && failure.detail === 'unroll-required';
    const open = isForLoop ? writeLoopsOut(html) : html;
    if (open === html) throw failure;
    return { html: open, plan: plan(open) };
  }
}

export function writePlans(html: string, plans: readonly LayerPlan[]): string {
  return editComposition(html, (session) => {
    for (const { layer, changes = [], mutations } of plans) {
      const isNamed = mutations.some((mutation) => 'targetSelector' in mutation);
      const id: DomEditChange[] =
        layer.newId && isNamed ? [{ type: 'html-attribute', property: 'id', value: layer.newId }] : [];
      for (const operation of domEditToSessionOps(layer.of, [...changes, ...id])) session.dispatch(operation);
    }
    const mutations = plans.flatMap((plan) => plan.mutations);
    if (mutations.length > 0) session.dispatch({ type: 'changeAnimations', mutations });
  });
}
