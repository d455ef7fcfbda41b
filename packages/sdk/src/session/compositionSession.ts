/*
 * Holds one composition's HTML as a current version and lets operations replace it. A dispatched
 * operation runs on the opened page, the states before and after are compared, and the differences
 * gather in the open batch. When the outermost batch ends with a new version, a patch event goes
 * out, then a change event. History and the persist queue are built on the small core object,
 * whose applyPatches changes the text without going through dispatch. Whatever is read from a text
 * stays with its version, so a new version starts with nothing read.
 */
import { describeChange, readState, type Change, type PageState } from './describeChange.ts';
import { openPage, type ElementName, type SessionPage } from './elements.ts';
import type { OperationMeta } from './operationKinds.ts';
import { runOperation, type Operations, type SessionOperation } from './operations.ts';
import { overrideKeyOf, readPath, type SessionPatch } from './patchPaths.ts';
import { createPersistQueue, type PersistAdapter } from './persistQueue.ts';
import { animationsOf, readElements, readTimings, readVariableUsage, type SessionElement } from './queries.ts';
import { PATCHES_ORIGIN, type SessionCore, type SessionEvents, type SessionPatchEvent } from './sessionEvents.ts';
import { createSessionHistory, type HistoryOptions } from './sessionHistory.ts';
import { applyPatch, diffText } from './textPatch.ts';
import type { TimingUpdate } from './timingOperations.ts';
import { declarationsOf } from './variables.ts';
import { replayOverrides, writePatches, type Overrides } from './writePatches.ts';

interface SessionOptions extends HistoryOptions {
  /** Changes of an earlier session, laid over the text. Whoever keeps these has no use for a history or a writer. */
  overrides?: Overrides | null;
  /**
   * Left undefined it counts as yes; an explicit false, or the presence of overrides, leaves the
   * session without a history.
   */
  history?: boolean;
  /** False for whoever wants the new text alone: to tell what an operation has done, the page is read twice more. */
  patches?: boolean;
  persist?: PersistAdapter;
  persistPath?: string;
}

export type OperationResult = Change & { meta?: OperationMeta };

/** One text of a session, with what has been read of it so far. */
interface Version {
  html: string;
  /**
   * Tells whether a letter patch fits: one made from revision 3 is applied only while revision 3
   * is current.
   */
  revision: number;
  /**
   * Dropped as soon as an operation is given the page, since operations edit it; the next reader
   * opens the text again.
   */
  page?: SessionPage | undefined;
  state?: PageState;
  elements?: SessionElement[];
}

/**
 * One composition's text under change. It is never written out anew: every operation edits the text itself, so that
 * `serialize` of an unchanged session is the text it was opened with, and an operation that throws has changed nothing.
 */
export function createCompositionSession(html: string, options: SessionOptions = {}) {
  // Is not set back when a batch fails, so next never gives the same number to two texts.
  let revisions = 0;
  let now: Version = { html: options.overrides ? replayOverrides(html, options.overrides) : html, revision: 0 };
  // A copy, so that changes in this session do not reach the caller's map; null gives an empty
  // one.
  let overrides = new Map(options.overrides);
  let selected: readonly string[] = [];
  let open: (Change & { opTypes: string[] }) | undefined;
  const handlers = new Map<keyof SessionEvents, Set<(event: never) => void>>();
  const stops = new Set<() => void>();

  const page = (of = now) => (of.page ??= openPage(of.html));
  const state = (of: Version) => (of.state ??= readState(page(of)));
  const elements = () => (now.elements ??= readElements(page()));
  // An equal text keeps its version, with its number and all that was read of it. Callers compare
  // versions by identity to learn whether anything changed.
  const next = (text: string): Version => (text === now.html ? now : { html: text, revision: (revisions += 1) });

  function emit<Name extends keyof SessionEvents>(name: Name, event: SessionEvents[Name]) {
    // Runs over a copy, so a handler that subscribes or unsubscribes does not alter who hears this
    // event.
    for (const handler of [...(handlers.get(name) ?? [])]) handler(event as never);
  }

  function tell(before: Version, event: Omit<SessionPatchEvent, 'letters'>) {
    const patch = diffText(before.html, now.html);
    // The letters carry both revision numbers, by which applyPatches can tell whether they fit the
    // text it has; they are left out when diffText finds none.
    emit('patch', { ...event, ...(patch && { letters: { from: before.revision, to: now.revision, patch } }) });
  }

  // Keeps the latest value for each key, with null for what was removed. Patches without an
  // override key are passed over.
  function remember(patches: readonly SessionPatch[]) {
    for (const { op, path, value } of patches) {
      const key = overrideKeyOf(path);
      if (key === null) continue;
      // A removed element takes the overrides of all below its key along, or they would be kept
      // for something that is gone.
      const inside = op === 'remove' && readPath(path)?.kind === 'element' ? [`${key}.`, `${key}/`] : [];
      for (const other of overrides.keys())
        if (inside.some((start) => other.startsWith(start))) overrides.delete(other);
      // A Map leaves a key that is set again at its old place, so it is deleted first. Setting A,
      // B and A again gives the order B, A.
      overrides.delete(key);
      overrides.set(key, op === 'remove' ? null : value);
    }
  }

  /** All that `work` dispatches is one change and one step; when it throws, nothing has happened. */
  function batch<Result>(work: () => Result, { origin = 'local' } = {}): Result {
    // Versions are replaced as a whole, so holding the old one is enough for the way back; the
    // overrides map is changed in place and needs a copy.
    const [outer, before, kept] = [open, now, new Map(overrides)];
    const own = (open = { forward: [], inverse: [], opTypes: [] } as NonNullable<typeof open>);
    let result: Result;
    try {
      result = work();
    } catch (failure) {
      // A nested batch goes back to its own start only: an outer one that catches the error keeps
      // what it had done before.
      [now, overrides] = [before, kept];
      throw failure;
    } finally {
      open = outer;
    }
    if (outer) {
      // Inverses are handed outwards in forward order. Only the outermost batch turns them round,
      // so that the last change is undone first.
      for (const list of ['forward', 'inverse', 'opTypes'] as const) outer[list].push(...(own[list] as never[]));
      return result;
    }
    const { forward: patches, inverse, opTypes } = own;
    if (now !== before)
      tell(before, { patches, inversePatches: inverse.toReversed(), origin, opTypes: [...new Set(opTypes)] });
    // Sent even when the text has stayed the same, unlike the patch event.
    emit('change', undefined);
    return result;
  }

  const dispatch = (operation: SessionOperation): OperationResult =>
    batch(() => {
      // The state has to be read before the operation runs, while the page still matches the text.
      const [before, was, used] = [now, options.patches !== false && state(now), page()];
      before.page = undefined;
      const { html: text, meta } = runOperation(used, operation);
      now = next(text);
      // With patches turned off, or with an unchanged text, the result is empty and neither the
      // overrides nor the batch hear of the operation.
      if (now === before || !was) return { forward: [], inverse: [], ...(meta && { meta }) };
      const change = describeChange(was, state(now));
      remember(change.forward);
      open!.forward.push(...change.forward);
      open!.inverse.push(...change.inverse);
      open!.opTypes.push(operation.type);
      return { ...change, ...(meta && { meta }) };
    });

  const core: SessionCore = {
    serialize: () => now.html,
    on(name, handler) {
      handlers.set(name, (handlers.get(name) ?? new Set()).add(handler));
      const ofAdapter = name === 'persist:error' ? options.persist?.on?.(name, handler as never) : undefined;
      const stop = () => {
        handlers.get(name)?.delete(handler);
        // The deletion succeeds once only, so the adapter is unsubscribed a single time however
        // often stop is called.
        if (stops.delete(stop)) ofAdapter?.();
      };
      stops.add(stop);
      return stop;
    },
    applyPatches(patches, { origin = PATCHES_ORIGIN, letters } = {}) {
      const before = now;
      // Fitting letters bring back the exact characters and the number that belongs to them: after
      // letters from 5 to 4 the session is at 4 again, and letters made from 4 fit once more.
      // Otherwise the patches are written into the text, which gets a new number.
      now =
        letters?.from === now.revision
          ? { html: applyPatch(now.html, letters.patch), revision: letters.to }
          : next(writePatches(now.html, patches));
      remember(patches);
      tell(before, { patches: [...patches], inversePatches: [], origin, opTypes: ['applyPatches'] });
      emit('change', undefined);
    },
  };

  // The key alone decides: overrides passed as null still turn off history and persisting.
  const isLaidOver = 'overrides' in options;
  const history = isLaidOver || options.history === false ? undefined : createSessionHistory(core, options);
  const onError = (event: SessionEvents['persist:error']) => emit('persist:error', event);
  const queue =
    !isLaidOver && options.persist
      ? createPersistQueue(core, options.persist, { path: options.persistPath, onError })
      : undefined;

  const actionsOn = (target: string | readonly string[]) => ({
    setStyle: (styles: Operations['setStyle']['styles']) => dispatch({ type: 'setStyle', target, styles }),
    setText: (value: string) => dispatch({ type: 'setText', target, value }),
    setAttribute: (name: string, value: string | null) => dispatch({ type: 'setAttribute', target, name, value }),
    setTiming: (timing: TimingUpdate, how: { linked?: boolean } = {}) =>
      dispatch({ type: 'setTiming', target, ...timing, ...how }),
    removeElement: () => dispatch({ type: 'removeElement', target }),
  });

  return {
    ...core,
    history,
    batch,
    dispatch,
    element: (id: string) => ({ id, ...actionsOn(id) }),
    /** What is selected at this moment, with what can be done to it. */
    selection: () => ({ ids: [...selected], ...actionsOn(selected) }),
    select(ids: Iterable<string>) {
      // Order counts and repeats do not: b, a, b becomes b, a, and selecting b, a again sends no
      // event.
      const wanted = [...new Set(ids)];
      if (wanted.length === selected.length && wanted.every((id, at) => id === selected[at])) return;
      // The array is replaced and not edited, so an earlier selection() goes on acting on the ids
      // it was made with.
      selected = wanted;
      emit('selectionchange', selected);
    },

    setTiming: (id: string, timing: TimingUpdate) => actionsOn(id).setTiming(timing),
    removeElement: (id: string) => actionsOn(id).removeElement(),
    addGsapTween: (target: string, tween: Operations['addGsapTween']['tween']) =>
      dispatch({ type: 'addGsapTween', target, tween }),
    setGsapTween: (animationId: string, properties: Operations['setGsapTween']['properties']) =>
      dispatch({ type: 'setGsapTween', animationId, properties }),
    removeGsapTween: (animationId: string) => dispatch({ type: 'removeGsapTween', animationId }),
    setVariableValue: (id: string, value: unknown) => dispatch({ type: 'setVariableValue', id, value }),
    updateVariableDeclaration: (id: string, declaration: Operations['declareVariable']['declaration']) =>
      dispatch({ type: 'updateVariableDeclaration', id, declaration }),
    removeVariableDeclaration: (id: string) => dispatch({ type: 'removeVariableDeclaration', id }),

    has: (name: ElementName) => page().lookUp(name) !== null,
    getOverrides: (): Overrides => new Map(overrides),
    getElements: elements,
    getElement: (id: string) => elements().find(({ scopedId }) => scopedId === id) ?? null,
    getAllAnimationIds: () => new Set(animationsOf(page()).map(({ id }) => id)),
    getVariableDeclarations: () => declarationsOf(page()),
    getVariableUsage: () => readVariableUsage(page()),
    getElementTimings: () => readTimings(page()),

    /** Answers when all that was changed so far is saved, or has failed to be. */
    flush: async () => queue?.flush(),
    dispose() {
      queue?.dispose();
      history?.dispose();
      for (const stop of [...stops]) stop();
      now = next('');
    },
  };
}

export type CompositionSession = ReturnType<typeof createCompositionSession>;

/** A text with several operations applied: all of them, or none. */
export function editComposition(html: string, work: (session: CompositionSession) => unknown): string {
  const session = createCompositionSession(html, { history: false, patches: false });
  // An error thrown here reaches the caller before any text is returned. The work is not awaited,
  // so changes it makes after returning are missing from the result.
  work(session);
  return session.serialize();
}
