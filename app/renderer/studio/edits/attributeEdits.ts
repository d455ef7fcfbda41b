/*
 * Writes how clips and audio groups sound and play: volume, fades, speed, effects and membership
 * in a group. A value can first be shown in the preview as a draft, which lives in a shared map
 * until a write or a revert ends it. Writes build a step for the files, pass it to `edit` and then
 * settle the drafts by its outcome. Clips go through `write`, groups through `commitGroup`, and
 * both rely on the same draft keys.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { withLane } from '@vantora/core/lanes/automation.ts';
import { SPEED_RAMPS, withSpeedRamp } from '@vantora/core/lanes/speedRamps.ts';
import { readableText } from '@vantora/core/lanes/unreadableSound.ts';
import { ensureAudioGroupElement, isAudioGroupId, readAudioGroups } from '@vantora/core/source/audioGroups.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { findLinkedPartner } from '@vantora/core/timing/clipSync.ts';
import { normalizePlaybackRate } from '@vantora/core/timing/mediaTiming.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { keyOf, targetOf } from '../clipKey.ts';
import { handlesOf, restyleLive, type Restyle } from '../preview/restyleLive.ts';
import { useStudio } from '../store/studioStore.ts';
import { changeClips } from './changeClips.ts';
import {
  editOfClips,
  notInItsFile,
  setAttributes,
  showOnTimeline,
  withLinked,
  type AttributeWrites,
} from './clipSteps.ts';
import { lengthAtSpeed } from './lengthAtSpeed.ts';
import { reportEffects } from '../reports/reportEffects.ts';
import { refuse, type EditParts } from './editParts.ts';
import { changeLayers, editOfLayers } from './layerSteps.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';

/**
 * The pattern takes in the quiet, live and revert handlers of clips and groups by the form of
 * their names. A handler added to `EditCallbacks` in that form must be answered here too, or the
 * types no longer fit.
 */
type AttributeEdits = Pick<
  EditCallbacks,
  | Extract<keyof EditCallbacks, `on${string}Attribute${'Quiet' | 'Live'}`>
  | 'commitAudioGroup'
  | 'quickEdit'
  | 'onGroupClips'
>;

/**
 * Callers may say `volume` or `data-volume`. Both end as the same name, so a draft shown under one
 * is found again when the other is written.
 */
const dataName = (name: string) => (name.startsWith('data-') ? name : `data-${name}`);

/** How clips and their groups sound and play. */
export function createAttributeEdits({
  edit,
  link,
  page,
  tell,
}: Pick<EditParts, 'edit' | 'link' | 'page' | 'tell'>): AttributeEdits {
  /** What is shown and not written, by whose attribute it is. */
  const drafts = new Map<string, Promise<Restyle[]>>();

  function showLive(owner: string, target: PatchTarget, name: string, value: string | null) {
    const [film, key] = [link(), `${owner} ${dataName(name)}`];
    const before = drafts.get(key);
    const attributes = { [dataName(name)]: value };
    const draft = handlesOf(film, target).then((handles) =>
      handles.map((handle) => restyleLive(film!, handle, { attributes })),
    );
    drafts.set(key, draft);
    // While a slider is dragged, drafts follow each other under one key. The older one is restored
    // after both have resolved, so the new value is already applied by then. The first draft has
    // no older one, hence the empty list.
    void Promise.all([before, draft]).then(([older = []]) => older.forEach(({ restore }) => restore()));
  }

  function endLive(owner: string, name: string, how: 'keep' | 'restore') {
    const key = `${owner} ${dataName(name)}`;
    // Works on the promise, so a draft that is still being applied is settled as soon as it is
    // there. The key goes at once, and the next draft under it starts without an older one to
    // restore.
    void drafts.get(key)?.then((all) => all.forEach((restyle) => restyle[how]()));
    drafts.delete(key);
  }

  async function write(entries: readonly { clip: TimelineElement; writes: AttributeWrites }[], label: string): Saved {
    const named = (writes: AttributeWrites) => Object.entries(writes).map(([name, value]) => [dataName(name), value]);
    // Keyed by the clip object itself, which the step below looks up again: a copy of a clip would
    // find nothing. If one clip comes twice, the writes of its last entry win and the earlier ones
    // are dropped.
    const writesOf = new Map(
      entries.map(({ clip, writes }) => [clip, Object.fromEntries(named(writes)) as AttributeWrites]),
    );
    const step = editOfClips(label, [...writesOf.keys()], (html, own) =>
      setAttributes(html, own, (clip) => writesOf.get(clip)!),
    );
    const saved = await edit({ ...step, about: { kind: 'fx' } });
    for (const writes of saved.status === 'saved' ? writesOf.values() : [])
      if (names.effects in writes) reportEffects(writes[names.effects]!);
    // After a save the preview already shows what the file says, so the drafts stay. Any other
    // outcome puts back what was shown before them.
    for (const [clip, writes] of writesOf)
      for (const name of Object.keys(writes)) endLive(keyOf(clip), name, saved.status === 'saved' ? 'keep' : 'restore');
    return saved;
  }

  const groupOf = (id: string) => ({ id, sourceFile: page(), label: id });

  // `update` is given a reader of the group's attributes and answers with new values, so these are
  // computed from the text as it is when the edit runs, not from what a panel last saw. `written`
  // and `chain` are filled in there and read after `edit` has answered. If the change never ran,
  // they stay empty: no effects are reported and no drafts are ended.
  const commitGroup: EditCallbacks['commitAudioGroup'] = async (group, update, label) => {
    let written: string[] = [];
    let chain: string | null | undefined;
    const change = (html: string, own: ReturnType<typeof groupOf>[]) => {
      // The group's element has to be there before it is looked up, for a group may so far exist
      // just as a name on its members.
      const text = withGroupElement(html, group);
      const element = openSource(text).find({ id: group });
      const valueOf = (name: string) => element?.getAttribute(name) ?? null;
      const values = update(valueOf);
      const writes = Object.entries(values);
      for (const [name] of writes) readableText(name, valueOf(name));
      written = Object.keys(values);
      // Undefined means that the effects were not part of this update, null that they were taken
      // away. The second is still reported.
      chain = values[names.effects];
      return changeLayers(text, own, () => writes.map(([property, value]) => ({ type: 'attribute', property, value })));
    };
    const step = editOfLayers(label, [groupOf(group)], (html, own) => change(html, [...own]));
    const saved = await edit({ ...step, about: { kind: 'fx' } });
    if (saved.status === 'saved' && chain !== undefined) reportEffects(chain);
    for (const name of written) endLive(`group ${group}`, name, saved.status === 'saved' ? 'keep' : 'restore');
    return saved;
  };

  /** The clip that is heard: a video's sound may be a clip of its own. */
  function heard(clip: TimelineElement): TimelineElement {
    // A video counts as silent unless `hasAudio` is exactly true, so an unknown value also leads
    // to the linked partner. Without a partner the clip itself is written to.
    return (clip.tag === 'video' && clip.hasAudio !== true && findLinkedPartner(clip, withLinked([clip]))) || clip;
  }
  // Partners of another kind are dropped, as they have no speed of their own to keep in step.
  const playedWith = (clip: TimelineElement) =>
    withLinked([clip]).filter(({ tag }) => tag === 'video' || tag === 'audio');

  /** A picture and its sound keep the same speed. */
  const saveLanes = (clip: TimelineElement, label: string, lanesOf: (clip: TimelineElement) => string | null) => {
    // `lanesOf` is asked once for each of the clips, so picture and sound get the new speed while
    // each keeps its other lanes, such as its own volume curve.
    const step = editOfClips(label, playedWith(clip), (html, own) =>
      setAttributes(html, own, (one) => ({ [names.automation]: lanesOf(one) })),
    );
    return edit({ ...step, about: { kind: 'fx' } });
  };

  return {
    onSetElementsAttributeQuiet: write,
    onSetElementAttributeQuiet: (clip, name, value, label) => write([{ clip, writes: { [name]: value } }], label),
    onSetElementAttributeLive: (clip, name, value) => showLive(keyOf(clip), targetOf(clip) ?? {}, name, value),
    onRevertElementAttributeLive: (clip, name) => endLive(keyOf(clip), name, 'restore'),

    // Ignores what the group says now: the value given replaces it whatever it was.
    // `commitAudioGroup` is for values that build on the present one.
    onSetAudioGroupAttributeQuiet: (group, name, value, label) => commitGroup(group, () => ({ [name]: value }), label),
    commitAudioGroup: commitGroup,
    onSetAudioGroupAttributeLive: (group, name, value) => showLive(`group ${group}`, groupOf(group), name, value),
    onRevertAudioGroupAttributeLive: (group, name) => endLive(`group ${group}`, name, 'restore'),

    async onGroupClips(ids, group, label) {
      const isNamed = (clip: TimelineElement, id: string) => id === clip.id || id === keyOf(clip);
      const clips = useStudio.getState().elements.filter((clip) => ids.some((id) => isNamed(clip, id)));
      // One unknown id refuses the whole group, so that no part of the selection is grouped
      // silently without the rest. The count below is of clips found, not of ids: two ids that
      // name the same clip make one clip and are refused.
      const missing = ids.filter((id) => !clips.some((clip) => isNamed(clip, id)));
      const count = clips.length;
      if (missing.length > 0) return refuse(tell, `Cannot group: no timeline clip for ${missing.join(', ')}`);
      if (count < 2)
        return refuse(tell, `Cannot group ${count} ${count === 1 ? 'clip' : 'clips'}: a group needs at least two`);
      if (!isAudioGroupId(group)) return refuse(tell, `Invalid audio group id ${JSON.stringify(group)}`);
      const join = (html: string, own: readonly TimelineElement[]) =>
        ensureAudioGroupElement(
          setAttributes(html, own, () => ({ [names.audioGroup]: group })),
          group,
          label,
        );
      return edit({
        ...editOfClips(label ? `Group ${count} clips as ${label}` : `Group ${count} voice clips`, clips, join),
        clips: showOnTimeline(clips, () => ({ audioGroup: group })),
        about: { kind: 'group' },
      });
    },

    quickEdit: {
      // A gain below zero becomes 0. There is no upper limit here, so 1.5 is written as it is.
      saveVolume: (clip, gain) =>
        write(
          [{ clip: heard(clip), writes: { [names.volume]: String(roundForSource(Math.max(0, gain))) } }],
          `Volume of ${clip.label}`,
        ),

      saveFade(clip, side, seconds) {
        // A fade cannot outlast its clip: 6 seconds on a clip of 4 become 4. Zero or less takes
        // the attribute away instead of writing a 0.
        const fade = roundForSource(Math.min(seconds, clip.duration));
        const writes = { [side === 'in' ? names.fadeIn : names.fadeOut]: fade > 0 ? String(fade) : null };
        return write([{ clip: heard(clip), writes }], `Fade ${side} ${clip.label}`);
      },

      async saveRamp(clip, ramp) {
        // Null passes, as it stands for no ramp. `Object.hasOwn` keeps out inherited names such as
        // `toString`, which a plain `in` would let through.
        if (ramp !== null && !Object.hasOwn(SPEED_RAMPS, ramp)) return refuse(tell, 'There is no such speed ramp.');
        return saveLanes(clip, `Speed ramp of ${clip.label}`, ({ automation, duration, playbackRate: rate = 1 }) =>
          withSpeedRamp(automation ?? null, ramp as keyof typeof SPEED_RAMPS | null, { duration, rate }),
        );
      },

      saveRateLane: (clip, points) =>
        saveLanes(clip, `Speed of ${clip.label}`, ({ automation }) => withLane(automation, 'rate', points)),

      saveSpeed(clip, wanted) {
        const rate = normalizePlaybackRate(roundForSource(wanted));
        // One snapshot of the timeline serves all lengths, so what the file gets and what the
        // timeline shows come from the same numbers.
        const { elements } = useStudio.getState();
        const lengthOf = (one: TimelineElement) => lengthAtSpeed(one, rate, elements);
        const clips = playedWith(clip);
        // The new length goes in first, through `changeClips`, so that tweens stretch with the
        // clip; the rate is then set on the resulting text. A rate of 1 is the normal speed and is
        // written as no attribute, while the timeline is still told 1.
        const change = (html: string, own: readonly TimelineElement[]) =>
          setAttributes(
            changeClips(
              html,
              own.map((one) => ({ clip: one, duration: lengthOf(one) })),
            ),
            own,
            () => ({ [names.playbackRate]: rate === 1 ? null : String(rate) }),
          );
        return edit({
          ...editOfClips(`Speed of ${clip.label}`, clips, change),
          clips: showOnTimeline(clips, (one) => ({ duration: lengthOf(one), playbackRate: rate })),
          about: { kind: 'fx' },
        });
      },
    },
  };
}

/** Members may name a group that nobody has written down yet. */
function withGroupElement(html: string, group: string): string {
  // A group that the page does not know is an error, not a reason to create one: an edit that
  // arrives after the group has gone would otherwise bring it back.
  if (!readAudioGroups(parseComposition(html)).some(({ id }) => id === group)) throw notInItsFile({ label: group });
  return ensureAudioGroupElement(html, group);
}
