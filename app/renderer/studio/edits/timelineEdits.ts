import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { cutElement } from '@vantora/core/source/cutElement.ts';
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import type { EditCallbacks, ClipTiming, ClipMove, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { fileOf, keyOf, targetOf } from '../clipKey.ts';
import { useStudio } from '../store/studioStore.ts';
import { changeClips, type ClipChange } from './changeClips.ts';
import type { EditRoad } from './editRoad.ts';
import { removeClips } from './removeClips.ts';

type TimelineEdits = Pick<
  EditCallbacks,
  | 'onMoveElement'
  | 'onMoveElements'
  | 'onResizeElement'
  | 'onResizeElements'
  | 'onDeleteElement'
  | 'onDeleteElementOnly'
  | 'onDeleteSelection'
  | 'onSplitElement'
  | 'onToggleElementHidden'
  | 'onSetElementsAttributeQuiet'
> & {
  onToggleLocked(clips: readonly TimelineElement[], locked: boolean): Saved;
  /** Cuts every clip that runs at a time. */
  onSplitAll(time: Seconds): Saved;
};

const timesOf = ({ start, duration, playbackStart, authoredTrack, audioGroup }: TimelineElement) => ({
  start,
  duration,
  playbackStart,
  authoredTrack,
  audioGroup,
});

export function createTimelineEdits(edit: EditRoad): TimelineEdits {
  /** Shows the clips' new times on the timeline at once; they go back when the edit was not saved. */
  function place(changes: readonly ClipChange[], step: StepInfo) {
    const before = new Map(changes.map(({ clip }) => [keyOf(clip), timesOf(clip) as Partial<TimelineElement>]));
    const after = new Map(
      changes.map(({ clip, start, duration, playbackStart, track }) => [
        keyOf(clip),
        {
          ...(start !== undefined && { start }),
          ...(duration !== undefined && { duration }),
          ...(playbackStart !== undefined && { playbackStart }),
          ...(track !== undefined && { authoredTrack: track }),
        },
      ]),
    );
    const { updateElements } = useStudio.getState();
    updateElements(after);
    return edit({
      ...step,
      targets: changes.flatMap(({ clip }) => {
        const target = targetOf(clip);
        return target ? [{ ...target, file: fileOf(clip), name: clip.label }] : [];
      }),
      files: byFile(
        changes.map((change) => change.clip),
        (html, clips) =>
          changeClips(
            html,
            changes.filter(({ clip }) => clips.includes(clip)),
          ),
      ),
      revert: () => updateElements(before),
    });
  }

  const move = (moves: readonly ClipMove[], coalesceKey?: string) =>
    place(
      moves.map(({ element, updates, persistTrack }) => ({
        clip: element,
        ...(updates.start !== undefined && { start: updates.start }),
        ...((persistTrack ?? updates.track) !== undefined && { track: (persistTrack ?? updates.track)! }),
        ...(updates.audioGroup === null && { audioGroup: null }),
      })),
      {
        label: nameStep(
          'Move',
          moves.map(({ element }) => element),
        ),
        ...(coalesceKey && { coalesceKey }),
      },
    );

  const resize = (changes: readonly (ClipTiming & { element: TimelineElement })[], coalesceKey?: string) =>
    place(
      changes.map(({ element, ...times }) => ({ clip: element, ...times })),
      {
        label: nameStep(
          'Trim',
          changes.map(({ element }) => element),
        ),
        ...(coalesceKey && { coalesceKey }),
      },
    );

  function remove(clips: readonly TimelineElement[]) {
    const locked = clips.find(({ timelineLocked }) => timelineLocked);
    const { elements, setElements, select } = useStudio.getState();
    setElements(elements.filter((element) => !clips.includes(element)));
    select([]);
    return edit({
      label: nameStep('Delete', clips),
      files: byFile(clips, (html, own) => {
        if (locked) throw new Refusal(`“${locked.label}” is locked. Unlock it first.`);
        return removeClips(html, own);
      }),
      revert: () => setElements(elements),
    });
  }

  function splitAt(clips: readonly TimelineElement[], time: Seconds) {
    const { elements, setElements } = useStudio.getState();
    setElements(elements.flatMap((clip) => (clips.includes(clip) ? halvesOf(clip, time) : [clip])));
    return edit({
      label: nameStep('Split', clips),
      files: byFile(clips, (html, own) => own.reduce((text, clip) => split(text, clip, time), html)),
      revert: () => setElements(elements),
    });
  }

  return {
    onMoveElement: (element, updates) => move([{ element, updates }]),
    onMoveElements: (moves, coalesceKey) => move(moves, coalesceKey),
    onResizeElement: (element, to) => resize([{ element, ...to }]),
    onResizeElements: (changes, options) => resize(changes, options?.coalesceKey),

    onDeleteElement(clip) {
      const chosen = chosenClips();
      return remove(withLinked(chosen.includes(clip) ? chosen : [clip]));
    },
    onDeleteElementOnly: (clip) => remove([clip]),
    onDeleteSelection() {
      const chosen = chosenClips();
      if (chosen.length) void remove(withLinked(chosen));
      return chosen.length > 0;
    },
    onSplitElement: (clip, time) => splitAt([clip], time),
    onSplitAll(time) {
      const { elements } = useStudio.getState();
      const clips = elements.filter((clip) => !clip.timelineLocked && halvesOf(clip, time).length > 1);
      return splitAt(clips, time);
    },

    onToggleLocked: (clips, locked) =>
      edit({
        label: nameStep(locked ? 'Lock' : 'Unlock', clips),
        files: byFile(clips, (html, own) => setAttributes(html, own, { [names.locked]: locked ? '' : null })),
      }),
    onSetElementsAttributeQuiet: (entries, label) =>
      edit({
        label,
        files: byFile(
          entries.map(({ clip }) => clip),
          (html, own) =>
            entries
              .filter(({ clip }) => own.includes(clip))
              .reduce((text, { clip, writes }) => setAttributes(text, [clip], writes), html),
        ),
      }),

    onToggleElementHidden(keys, hidden) {
      const wanted = new Set(typeof keys === 'string' ? [keys] : keys);
      const clips = useStudio.getState().elements.filter((element) => wanted.has(keyOf(element)));
      return edit({
        label: nameStep(hidden ? 'Hide' : 'Show', clips),
        files: byFile(clips, (html, own) => setAttributes(html, own, { [names.hidden]: hidden ? '' : null })),
      });
    },
  };
}

function chosenClips(): TimelineElement[] {
  const { elements, selectedElementIds } = useStudio.getState();
  return elements.filter((element) => selectedElementIds.has(keyOf(element)));
}

/** A picture goes with the sound that was recorded with it. */
function withLinked(clips: readonly TimelineElement[]): TimelineElement[] {
  const links = new Set(clips.flatMap(({ linkId }) => linkId ?? []));
  return useStudio
    .getState()
    .elements.filter((element) => clips.includes(element) || (element.linkId && links.has(element.linkId)));
}

export function nameStep(verb: string, clips: readonly TimelineElement[]): string {
  return clips.length === 1 ? `${verb} ${clips[0]!.label}` : `${verb} ${clips.length} clips`;
}

function byFile(
  clips: readonly TimelineElement[],
  change: (html: string, clips: TimelineElement[]) => string,
): Map<ProjectPath, (html: string) => string> {
  const files = new Map<ProjectPath, TimelineElement[]>();
  for (const clip of clips) files.set(fileOf(clip), [...(files.get(fileOf(clip)) ?? []), clip]);
  return new Map([...files].map(([path, own]) => [path, (html) => change(html, own)]));
}

function setAttributes(html: string, clips: readonly TimelineElement[], values: Record<string, string | null>): string {
  const source = openSource(html);
  for (const clip of clips) {
    const element = source.find(targetOf(clip) ?? {});
    if (!element) throw new Refusal(`“${clip.label}” is not in its file any more.`);
    for (const [name, value] of Object.entries(values)) source.setAttribute(element, name, value);
  }
  return source.text();
}

/** Both halves as the timeline shows them until the film has told of the new one. No edit finds that one before. */
function halvesOf(clip: TimelineElement, time: Seconds): TimelineElement[] {
  const first = time - clip.start;
  if (first <= 0 || first >= clip.duration) return [clip];
  const { domId: _id, vnaId: _vnaId, selector: _selector, ...second } = clip;
  const played = clip.playbackStart !== undefined && {
    playbackStart: clip.playbackStart + first * (clip.playbackRate ?? 1),
  };
  return [
    { ...clip, duration: first },
    { ...second, key: `${keyOf(clip)} (second half)`, start: time, duration: clip.duration - first, ...played },
  ];
}

function split(html: string, clip: TimelineElement, time: Seconds): string {
  const offset = clip.parentCompositionStart ?? 0;
  const result = cutElement(html, {
    target: targetOf(clip) ?? {},
    splitTime: roundForSource(time - offset),
    newId: `${clip.domId ?? 'clip'}-2`,
    elementStart: clip.start - offset,
    elementDuration: clip.duration,
  });
  if (!result) throw new Refusal(`Put the playhead inside “${clip.label}” to split it.`);
  return assignEditIds(result.html);
}
