import type { PayNeed } from '../account/accountState.ts';
import type { TimelineElement } from '../timeline/timelineElement.ts';
import type { Box, Folder, Point, ProjectPath, Seconds, Size } from '../units.ts';
import type { SpeakerNames } from '../words/speakerNames.ts';
import type { WordEdit, WordStretch } from '../words/wordStretch.ts';
import type { DomEditChange } from './domEditChange.ts';
import type { PatchTarget } from './patchTarget.ts';
import type { DomEditSelection } from './selection.ts';

/** A refusal is an answer that the person has already been shown, not a throw. */
export type Saved = Promise<{ status: 'saved' } | { status: 'refused' | 'failed'; reason: string }>;

export type AnimatedValue = number | string;

export interface ClipTiming {
  start: Seconds;
  duration: Seconds;
  playbackStart?: Seconds;
}

export interface DropPlace {
  start: Seconds;
  track: number;
  /** A new row opens above this one. */
  insertRow?: number;
  /** How long a picture stands; a longer recording is cut to it. */
  seconds?: Seconds;
}

export interface ClipMove {
  element: TimelineElement;
  /** `audioGroup` null takes the clip out of its group. */
  updates: { start?: Seconds; track?: number; audioGroup?: string | null };
  persistTrack?: number;
}

export type LinkEdit =
  | { kind: 'detach'; element: TimelineElement }
  | { kind: 'link' | 'unlink'; elements: TimelineElement[] }
  | { kind: 'merge'; video: TimelineElement; audio: TimelineElement }
  | { kind: 'move-into-sync'; element: TimelineElement; start: Seconds }
  | { kind: 'slip-into-sync'; element: TimelineElement; mediaStart: Seconds };

interface TimelineCallbacks {
  /** A sentence while nothing may be edited, else null. */
  timelineBlockReason(): string | null;
  onMoveElement(clip: TimelineElement, updates: ClipMove['updates']): Saved;
  onMoveElements(moves: ClipMove[], coalesceKey?: string, kind?: 'track-insert'): Saved;
  onResizeElement(clip: TimelineElement, to: ClipTiming): Saved;
  onResizeElements(changes: (ClipTiming & { element: TimelineElement })[], options?: { coalesceKey?: string }): Saved;
  readZIndex(clip: TimelineElement): Promise<number>;
  onStackingPatches(patches: { key: string; zIndex: number }[], coalesceKey: string): Saved;
  onBlockedEditAttempt(clip: TimelineElement, intent: string, box: Box): void;
  onCloseTrackGap(track: number, at: Seconds): Saved;
  onCloseAllTrackGaps(track: number): Saved;
  onSplitElement(clip: TimelineElement, time: Seconds): Saved;
  onFreezeFrame(clip: TimelineElement, time: Seconds): Saved;
  onLinkEdit(edit: LinkEdit): Saved;
  /** Clips that are linked to it go too; `onDeleteElementOnly` leaves them. */
  onDeleteElement(clip: TimelineElement): Saved;
  onDeleteElementOnly(clip: TimelineElement): Saved;
  /** False: nothing was selected. */
  onDeleteSelection(): boolean;
  onDeletePick(selector: string): void;
  onPicksIntent(selectors: string[], intent: string): void;
  onToggleElementHidden(keys: string | string[], hidden: boolean): Saved;
  onToggleTrackHidden(track: number, hidden: boolean): Saved;
  onShowClip(clip: TimelineElement): void;
  onGroupClips(ids: string[], group: string, label?: string): Saved;
  onNotice(message: string, tone?: 'info' | 'error'): void;
  onSeekToTime(time: Seconds): void;
}

/** "Quiet" writes without a reload, "live" shows without a write, "revert" shows again what the file says. */
interface AttributeCallbacks {
  onSetElementAttributeQuiet(clip: TimelineElement, name: string, value: string | null, label: string): Saved;
  onSetElementsAttributeQuiet(
    entries: { clip: TimelineElement; writes: Record<string, string | null> }[],
    label: string,
  ): Saved;
  onSetElementAttributeLive(clip: TimelineElement, name: string, value: string | null): void;
  onRevertElementAttributeLive(clip: TimelineElement, name: string): void;
  onSetAudioGroupAttributeQuiet(group: string, name: string, value: string | null, label: string): Saved;
  /** One step; `update` gets the group's attributes as its file has them. */
  commitAudioGroup(
    group: string,
    update: (read: (name: string) => string | null) => Record<string, string | null>,
    label: string,
  ): Saved;
  onSetAudioGroupAttributeLive(group: string, name: string, value: string | null): void;
  onRevertAudioGroupAttributeLive(group: string, name: string): void;
  quickEdit: {
    saveRamp(clip: TimelineElement, ramp: string | null): Saved;
    /** Speeds at times of the clip; none: its steady one. */
    saveRateLane(clip: TimelineElement, points: readonly { t: Seconds; v: number }[]): Saved;
    saveFade(clip: TimelineElement, side: 'in' | 'out', seconds: Seconds): Saved;
    saveSpeed(clip: TimelineElement, rate: number): Saved;
    saveVolume(clip: TimelineElement, gain: number): Saved;
  };
}

interface ClipboardCallbacks {
  /** False: there was nothing to copy. */
  onCopyClip(): boolean;
  canPasteClip: boolean;
  onPasteClip(): Saved;
  onDuplicateClip(): Saved;
  onFileDrop(files: File[], at?: DropPlace): Saved;
  onCompositionDrop(source: ProjectPath, at: DropPlace): Saved;
  onProjectSceneDrop(project: Folder, at: DropPlace): Saved;
}

interface StageCallbacks {
  handleDomPathOffsetCommit(of: DomEditSelection, offset: Point): Saved;
  handleDomGroupPathOffsetCommit(moves: { selection: DomEditSelection; offset: Point }[]): Saved;
  /** Pixels of the film. A side that is not named stays. */
  handleDomBoxSizeCommit(of: DomEditSelection, size: Partial<Size>): Saved;
  /** Degrees, clockwise. */
  handleDomRotationCommit(of: DomEditSelection, angle: number): Saved;
  handleDomAttributesCommit(of: DomEditSelection, changes: DomEditChange[]): Saved;
  handleDomStyleCommit(styles: Record<string, string>): Saved;
  handleDomStyleCommitForSelection(of: DomEditSelection, styles: Record<string, string>): Saved;
  handleDomRichTextCommit(html: string, field?: string): Saved;
  handleDomEditElementDelete(of: DomEditSelection): Saved;
  handleDomZIndexReorderCommit(
    entries: (PatchTarget & { key: string; zIndex: number })[],
    coalesceKey: string,
    action: string,
  ): Promise<{ durable: boolean; changed: boolean } | undefined>;
}

/** About the selected element, where none is named. */
interface InspectorCallbacks {
  onSetStyle(property: string, value: string): Saved;
  onSetAttribute(name: string, value: string): Saved;
  onSetAttributes(values: Record<string, string>): Saved;
  commitAttribute(name: string, update: (text: string | null) => string | null, label: string): Saved;
  onCommitAnimatedProperty(of: DomEditSelection, property: string, value: AnimatedValue): Saved;
  onCommitAnimatedProperties(of: DomEditSelection, values: Record<string, AnimatedValue>): Saved;
  onAddAnimation(method: string): Saved;
  onRemoveKeyframe(animation: string, percent: number): Saved;
  onConvertToKeyframes(animation: string, duration?: Seconds): Saved;
  /** `update` gets the attribute as its file has it. */
  onCommitColorGrading(update: (text: string) => string): Saved;
  onLivePreviewProps(values: Record<string, AnimatedValue>): void;
  importFonts(files: File[]): Promise<{ family: string }[]>;
}

interface WordCallbacks {
  words: {
    cut(at: WordStretch): Saved;
    restore(at: WordStretch): Saved;
    mute(at: WordStretch): Saved;
    /** Answers the stretches that were cut. */
    cutAll(all: WordStretch[], label?: string | ((cut: WordStretch[]) => string)): Promise<WordStretch[]>;
    editAll(edits: WordEdit[], label: string): Promise<boolean>;
    /** `need`: what lacks before the new words can be paid. */
    fix(at: WordStretch, text: string): Promise<{ kind: 'done' | 'not'; need?: PayNeed }>;
    setSpeakers(names: SpeakerNames, label: string, base?: SpeakerNames): Promise<boolean>;
  };
}

/**
 * Every edit a person can make to the film. Each asks `timelineBlockReason`, claims the files it will write, shows the
 * change, writes it as one step of the history, and puts the picture back when that fails.
 */
export interface EditCallbacks
  extends
    TimelineCallbacks,
    AttributeCallbacks,
    ClipboardCallbacks,
    StageCallbacks,
    InspectorCallbacks,
    WordCallbacks {}
