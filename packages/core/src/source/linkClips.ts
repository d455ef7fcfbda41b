/** A video and its sound as two clips, or as one; and clips that move together. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { COMPOSITION_ATTRIBUTES as names, freshEditId } from '../contract/names.ts';
import { parseAutomationFile, type Lane } from '../lanes/automation.ts';
import { openSource, type OpenSource } from './openSource.ts';

const SOUND = [names.volume, names.fadeIn, names.fadeOut, names.effects, names.carve, names.audioGroup];
const TIMING = [
  names.start,
  names.duration,
  names.mediaStart,
  names.playbackStart,
  names.playbackRate,
  names.sourceDuration,
  names.mediaStartBasis,
];

interface Detaching {
  target: PatchTarget;
  track: number;
  /** Chosen before, for whoever speaks of the new clip already. Both must be free. */
  ids?: { audioId: string; linkId: string };
}

/** Null where the video is not there. */
export function planDetachAudio(
  html: string,
  { target, track, ids }: Detaching,
): { html: string; audioId: string; linkId: string } | null {
  const source = openSource(html);
  const video = source.find(target);
  const src = video && sourceOf(video);
  if (!video || !src) return null;
  const linkId = ids?.linkId ?? freeLinkId(source);
  const wanted = `${video.id || 'video'}-audio`;
  let audioId = ids?.audioId ?? wanted;
  for (let number = 2; source.page.getElementById(audioId); number += 1) audioId = `${wanted}-${number}`;

  const copied = (list: readonly string[]) =>
    Object.fromEntries(list.flatMap((name) => (video.hasAttribute(name) ? [[name, video.getAttribute(name)!]] : [])));
  const attributes = {
    id: audioId,
    [names.editId]: freshEditId((id) => html.includes(id)),
    class: 'clip',
    src,
    ...copied(TIMING),
    [names.trackIndex]: String(track),
    [names.link]: linkId,
    [names.syncOrigin]: linkId,
    // The speed is both clips' own; every other lane is of the sound.
    ...copied([...SOUND, names.automation, names.label, 'loop', names.hidden]),
  };
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
  source.insertAfter(video, `<audio${written.join('')}></audio>`);

  const changes = {
    muted: 'true',
    [names.hasAudio]: null,
    ...Object.fromEntries(SOUND.map((name) => [name, null])),
    [names.automation]: speedAlone(video.getAttribute(names.automation)),
    [names.link]: linkId,
    [names.syncOrigin]: linkId,
  };
  for (const [name, value] of Object.entries(changes)) source.setAttribute(video, name, value);
  return { html: source.text(), audioId, linkId };
}

/** Null where one of both is not there, they play different files, or one alone is hidden. */
export function planMergeAudio(
  html: string,
  { videoTarget, audioTarget }: { videoTarget: PatchTarget; audioTarget: PatchTarget },
): string | null {
  const source = openSource(html);
  const [video, audio] = [source.find(videoTarget), source.find(audioTarget)];
  if (!video || !audio || video.hasAttribute(names.hidden) !== audio.hasAttribute(names.hidden)) return null;
  const fileOf = (element: HtmlElement) => new URL(sourceOf(element) ?? '', 'https://film.invalid/').pathname;
  if (fileOf(video) !== fileOf(audio)) return null;

  for (const name of SOUND) source.setAttribute(video, name, audio.getAttribute(name));
  if (audio.hasAttribute(names.automation))
    source.setAttribute(video, names.automation, audio.getAttribute(names.automation));
  for (const name of ['muted', names.link, names.syncOrigin]) source.setAttribute(video, name, null);
  source.setAttribute(video, names.hasAudio, 'true');
  source.remove(audio);
  return source.text();
}

/** `synced`: they are a picture and its sound, and can be told to have drifted apart. Null where one is not there. */
export function linkClips(html: string, targets: readonly PatchTarget[], synced: boolean): string | null {
  const source = openSource(html);
  const clips = targets.map((target) => source.find(target));
  if (!clips.every((clip) => clip !== null)) return null;
  const linkId = freeLinkId(source);
  const origin = clips.map((clip) => clip.getAttribute(names.syncOrigin)).find(Boolean) ?? linkId;
  for (const clip of clips) {
    source.setAttribute(clip, names.link, linkId);
    if (synced) source.setAttribute(clip, names.syncOrigin, origin);
  }
  return source.text();
}

function freeLinkId({ page }: OpenSource): string {
  const marked = page.querySelectorAll(`[${names.link}], [${names.syncOrigin}]`);
  const taken = new Set(marked.flatMap((clip) => [clip.getAttribute(names.link), clip.getAttribute(names.syncOrigin)]));
  let number = 1;
  while (taken.has(`link-${number}`)) number += 1;
  return `link-${number}`;
}

const sourceOf = (medium: HtmlElement) =>
  medium.getAttribute('src') ?? medium.querySelector('source')?.getAttribute('src');

/** Lanes that cannot be read stay as they are. */
function speedAlone(automation: string | null): string | null {
  let lanes: Lane[];
  try {
    lanes = automation === null ? [] : parseAutomationFile(automation).lanes.filter(({ target }) => target === 'rate');
  } catch {
    return automation;
  }
  return lanes.length > 0 ? JSON.stringify({ version: 1, lanes }) : null;
}
