import type {
  CutoutStyles,
  FilledPicture,
  PictureCommit,
  PictureVerb,
} from '@vantora/studio-contracts/media/pictureCommit.ts';
import type { PictureMask, ProposedSelection } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { createStore } from 'zustand/vanilla';
import { failureSentence } from '../../frame/reports.ts';
import type { PictureRequest } from '../pictureEdit.ts';
import { createSegmenter, type PictureEngine, type PreparedPicture } from '../selection/segmenter.ts';
import {
  changeSelection,
  isEmpty,
  noSelection,
  type PicturePoint,
  type Selection,
  type SelectionEdit,
} from '../selection/selection.ts';

interface Fill extends FilledPicture {
  mask: PictureMask;
  /** Of its picture. */
  url: string;
}

interface EditorState {
  verb: PictureVerb;
  /** Null while it is being read. */
  picture: PreparedPicture | null;
  /** The picture could not be opened. */
  failed: string | null;
  selection: Selection;
  past: readonly { selection: Selection; label: string }[];
  /** What the thing is called. */
  label: string;
  preview: PictureMask | null;
  /** What is chosen is still being found. */
  finding: boolean;
  hover: PictureMask | null;
  busy: 'fill' | 'commit' | null;
  notice: string | null;
  /** Each with a margin of its own. The last one shows. */
  fills: readonly Fill[];
  /** Pixels around what is removed. */
  grow: number;
  /** A coding agent looks at what was clicked. */
  asked: { at: PicturePoint; round: 'looking' | 'refining' } | null;
}

interface EditorParts {
  request: PictureRequest;
  engine: PictureEngine;
  /** What the work on pictures takes is there. */
  ready: () => Promise<void>;
  /** Null where no agent can look at the picture. */
  clickAgent: { ask: (at: PicturePoint) => Promise<ProposedSelection | null>; cancel: () => void } | null;
  styles: () => Promise<CutoutStyles | undefined>;
  /** In the place of changing the picture itself. */
  commit: (change: PictureCommit) => Promise<void>;
  close: () => void;
}

/** The longer side of what a hole is filled in. */
const WORK_SIZE = 512;
const NOTHING = 'Nothing is selected yet.';

export const fillOf = ({ fills }: Pick<EditorState, 'fills'>): Fill | undefined => fills.at(-1);

/** Chooses a part of one picture and does with it what the person wants. One for each time that the editor opens. */
export function createEditor({ request, engine, ready, clickAgent, styles, commit, close }: EditorParts) {
  const { initial } = request;
  const store = createStore<EditorState>(() => ({
    verb: request.verb,
    picture: null,
    failed: null,
    selection: noSelection,
    past: [],
    label: initial?.label ?? '',
    preview: null,
    finding: false,
    hover: null,
    busy: null,
    notice: null,
    fills: [],
    grow: 16,
    asked: null,
  }));
  const { getState: get, setState: set } = store;
  let segmenter: ReturnType<typeof createSegmenter> | undefined;
  let early: Parameters<typeof click> | undefined;
  let latest = 0;
  let clicks = 0;
  let pointed: PicturePoint | null = null;
  let isLooking = false;
  let settled: Promise<void> = Promise.resolve();

  const say = (failure: unknown) => set({ notice: failureSentence(failure) });

  /** Draws what is chosen now; an answer about an earlier choice is dropped. */
  function settle(): Promise<void> {
    const mine = ++latest;
    const { selection, verb } = get();
    if (!segmenter) return settled;
    if (isEmpty(selection) && verb !== 'removeBackground') {
      set({ preview: null, finding: false });
      return (settled = Promise.resolve());
    }
    set({ finding: true });
    settled = segmenter.preview(selection, verb).then(
      (preview) => {
        if (mine === latest) set({ preview, finding: false });
      },
      (failure: unknown) => {
        if (mine !== latest) return;
        set({ finding: false });
        say(failure);
      },
    );
    return settled;
  }

  function keepFills(kept: readonly Fill[]) {
    for (const { url } of get().fills.filter((fill) => !kept.includes(fill))) URL.revokeObjectURL(url);
    set({ fills: kept });
  }

  function leaveAgent() {
    clicks += 1;
    if (get().asked) clickAgent?.cancel();
    set({ asked: null });
  }

  function edit(change: SelectionEdit, label = '') {
    const { selection, verb, past, label: before } = get();
    const next = changeSelection(selection, change, verb);
    if (next === selection) return;
    keepFills([]);
    set({ selection: next, label, past: [...past, { selection, label: before }], notice: null, hover: null });
    void settle();
  }

  const canEdit = () => get().picture !== null && get().busy === null;

  function click(point: PicturePoint, mode: 'replace' | 'add' | 'subtract') {
    // The last click on a picture that is still being read holds as soon as it is there.
    if (!get().picture) early = [point, mode];
    if (!canEdit()) return;
    leaveAgent();
    edit({ type: 'click', point, mode });
    if (mode === 'replace' && get().verb !== 'removeBackground' && clickAgent) void ask(point);
  }

  /** What was found at once stays unless the agent knows better. */
  async function ask(at: PicturePoint) {
    const mine = clicks;
    set({ asked: { at, round: 'looking' } });
    const answer = await clickAgent!.ask(at).catch((failure: unknown) => console.warn('click agent', failure));
    if (mine !== clicks) return;
    set({ asked: null });
    if (answer) edit({ type: 'load', ...answer }, answer.label);
  }

  /** `anew`: in the place of all that were made. */
  async function fillHole(anew: boolean) {
    const { picture, selection, grow, verb, fills, busy } = get();
    if (verb !== 'removeObject' || busy || !picture || isEmpty(selection)) return;
    if (!anew && fills.some(({ dilate }) => dilate === grow)) return;
    leaveAgent();
    set({ busy: 'fill', notice: null });
    try {
      const mask = fills[0]?.mask ?? (await segmenter!.final(selection, verb));
      if (mask.area === 0) return set({ notice: NOTHING });
      const work = { workSize: WORK_SIZE, dilate: grow };
      const png = await engine.fill({ imageKey: picture.imageKey, mask, ...work });
      const url = URL.createObjectURL(new Blob([png as BlobPart], { type: 'image/png' }));
      // The good ones stay until the new one is there.
      keepFills([...(anew ? [] : fills), { ...work, mask, png, url }]);
    } catch (failure) {
      set({ notice: `${failureSentence(failure)} Press Delete to fill it again.` });
    } finally {
      set({ busy: null });
    }
  }

  async function record(picture: PreparedPicture): Promise<PictureCommit> {
    const { verb, selection, label } = get();
    const fill = fillOf(get());
    if (verb === 'removeObject' && !fill) throw new Error('Remove it first, then press Done.');
    const mask = fill?.mask ?? (await segmenter!.final(selection, verb));
    if (mask.area === 0) throw new Error(NOTHING);
    const { target } = request;
    const change = {
      projectId: request.project.path,
      assetPath: request.assetPath,
      imageKey: picture.imageKey,
      targetVnaId: target?.vnaId ?? null,
      targetSelector: target?.selector ?? null,
      ...(target && { targetFile: target.file }),
      // Another thing was made of it than before.
      ...(request.corrects !== undefined && verb === request.verb && { corrects: request.corrects }),
      label: label || null,
      mask,
      prompts: selection.prompts,
    };
    if (verb === 'removeObject') {
      const { workSize, dilate, png } = fill!;
      return { ...change, verb, fill: { workSize, dilate, png } };
    }
    const look = await styles();
    return { ...change, verb, ...(look && { styles: look }) };
  }

  return {
    store,

    async begin() {
      set({ failed: null });
      try {
        await ready();
        const picture = await engine.prepare({ projectId: request.project.path, assetPath: request.assetPath });
        segmenter = createSegmenter(engine, picture);
        set({ picture });
        if (initial) edit({ type: 'load', ...initial }, initial.label);
        if (early) click(...early);
        else void settle();
      } catch (failure) {
        set({ failed: failureSentence(failure) });
      }
    },
    end() {
      latest += 1;
      leaveAgent();
      keepFills([]);
    },

    click,
    mark(change: Extract<SelectionEdit, { type: 'box' | 'stroke' | 'cycle' }>) {
      if (!canEdit()) return;
      leaveAgent();
      edit(change, change.type === 'box' ? '' : get().label);
    },
    /** One look at a time, then at where the pointer is by now. */
    async hover(point: PicturePoint | null) {
      pointed = fillOf(get()) ? null : point;
      if (!pointed) return set({ hover: null });
      if (isLooking) return;
      isLooking = true;
      for (let looked: PicturePoint | null = null; pointed && pointed !== looked && canEdit();) {
        looked = pointed;
        const hover = await segmenter!.hover(looked).catch(() => null);
        if (pointed) set({ hover });
      }
      isLooking = false;
    },
    undo() {
      if (get().busy) return;
      leaveAgent();
      // First of all what was taken off comes back.
      if (fillOf(get())) {
        keepFills(get().fills.slice(0, -1));
        return set({ grow: fillOf(get())?.dilate ?? get().grow });
      }
      const [last] = get().past.slice(-1);
      if (!last) return;
      set({ ...last, past: get().past.slice(0, -1), notice: null });
      void settle();
    },
    async setVerb(verb: PictureVerb) {
      if (get().busy || verb === get().verb) return;
      leaveAgent();
      keepFills([]);
      set({ verb, notice: null, hover: null });
      await settle();
    },
    /** An agent that the person asked has found it. */
    propose(found: ProposedSelection) {
      if (!canEdit()) return;
      leaveAgent();
      edit({ type: 'load', ...found }, found.label);
    },
    heard: (round: 'looking' | 'refining') => set(({ asked }) => ({ asked: asked && { ...asked, round } })),

    remove: () => fillHole(false),
    refill: () => fillHole(true),
    setGrow: (grow: number) => set({ grow }),
    /** The margin was let go. */
    growDone() {
      const fill = fillOf(get());
      return fill && fill.dilate !== get().grow ? fillHole(true) : undefined;
    },

    async done() {
      const { picture, busy } = get();
      if (!picture || busy) return;
      leaveAgent();
      set({ busy: 'commit', notice: null });
      try {
        await settled;
        await commit(await record(picture));
        close();
      } catch (failure) {
        set({ busy: null });
        say(failure);
      }
    },
    cancel() {
      if (get().busy !== 'commit') close();
    },
  };
}

export type Editor = ReturnType<typeof createEditor>;
