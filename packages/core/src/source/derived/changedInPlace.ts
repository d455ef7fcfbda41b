/** Pictures and clips that show a changed copy of their file, and remember the file itself. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { parseNumeric } from '../../contract/startExpression.ts';
import { readMediaStart } from '../../timing/mediaTiming.ts';
import { openSource, type OpenSource } from '../openSource.ts';
import { pictureIn } from './cutoutMarkup.ts';
import {
  addressLike,
  CHANGED_CLIP,
  CLEANED,
  DERIVED,
  fileShown,
  idOf,
  labelOf,
  type PagePlace,
} from './derivedNames.ts';

/** What a clip's label says of its edit. */
const clipEdits = { 'background-removed': 'background removed', 're-voiced': 're-voiced', 'cut-out': 'cut out' };
type ClipEdit = keyof typeof clipEdits;

/**
 * Matches just the three endings that clipEdits can produce, and just at the end of a label: "Talk
 * (cut out)" loses its ending, "Talk (take 2)" does not.
 */
const clipEnding = new RegExp(String.raw` \((?:${Object.values(clipEdits).join('|')})\)$`);
/**
 * Object names vary, so this goes by the closing word: "Room (lamp, cup removed)" becomes "Room".
 */
const removalEnding = / \([^()]* removed\)$/;
/** The label without what it says of an edit. */
export const plainLabel = (label: string): string => label.replace(removalEnding, '').replace(clipEnding, '');
/**
 * The first group is greedy, so the place is what follows the last comma: "removed: red, blue cup,
 * left" gives "red, blue cup".
 */
const entry = /^removed: (.*), [^,]*$/;

export interface CleanedRequest {
  target: PatchTarget;
  /** The picture that the element shows now. */
  asset: ProjectPath;
  file: ProjectPath;
  /** What went. */
  object: string;
  /** Where on the picture it was. */
  where: string;
  /** What had been removed before; null: nothing. Without it the element tells. */
  beforeEdit?: string | null;
}

const setAll = (source: OpenSource, element: HtmlElement, values: Record<string, string | null>) => {
  for (const [name, value] of Object.entries(values)) source.setAttribute(element, name, value);
};

/**
 * Adds one more removal to a picture. The edit chain grows with each step, while the remembered
 * original stays the one from before the first step, so restoring goes back past all of them at
 * once.
 */
export function cleanedPictureMarkup(html: string, place: PagePlace, request: CleanedRequest) {
  const { asset, beforeEdit, file, object, target, where } = request;
  const source = openSource(html);
  const picture = pictureIn(source.find(target), asset, place);
  const written = picture.getAttribute('src')!;
  const original = picture.getAttribute(DERIVED.original);
  // The picture shows its original again, so an edit still noted on it does not describe what is
  // seen, and the chain starts anew.
  const isFresh = original !== null && fileShown(original, place) === asset;
  // Null and undefined differ here: null says that nothing was removed before, undefined leaves
  // the answer to the element's own note.
  const before = beforeEdit === undefined ? (isFresh ? null : picture.getAttribute(DERIVED.edit)) : beforeEdit;
  // With "removed: lamp, left" before, taking away a cup on the right gives "removed: lamp, left;
  // removed: cup, right". showCleaned splits at the same "; ".
  const chain = [...(before ? [before] : []), `removed: ${object}, ${where}`].join('; ');
  // The old ending has to go, since showCleaned writes a new one from the whole chain; otherwise
  // the label would collect one for each removal.
  const label = labelOf(picture, original ?? asset).replace(removalEnding, '');
  const elementId = idOf(source, picture, asset);
  showCleaned(source, picture, {
    address: addressLike(written, file, place),
    original: original ?? written,
    chain,
    label,
  });
  return { html: source.text(), vnaId: picture.getAttribute(ATTRIBUTE.editId) ?? undefined, elementId };
}

interface Cleaned {
  address: string;
  original: string;
  chain: string;
  label: string;
}

/**
 * Expects a label without its removal ending and a complete chain, because the names in the new
 * ending come from the chain alone. Parts of the chain that do not match the entry pattern are
 * passed over. The srcset goes because a browser could choose a file from it instead of the new
 * src.
 */
function showCleaned(source: OpenSource, picture: HtmlElement, { address, chain, label, original }: Cleaned) {
  const gone = chain.split('; ').flatMap((one) => entry.exec(one)?.[1] ?? []);
  setAll(source, picture, {
    src: address,
    srcset: null,
    [DERIVED.madeBy]: CLEANED,
    [DERIVED.original]: original,
    [DERIVED.edit]: chain,
    [ATTRIBUTE.label]: `${label} (${gone.join(', ')} removed)`,
  });
  const { parentElement: around } = picture;
  // Inside a picture element, a matching source wins over the src of the img, so the old file
  // would still be shown.
  if (around?.tagName === 'picture') for (const other of around.querySelectorAll('source')) source.remove(other);
}

/** What a picture shows instead of its original; nothing for one that nothing was removed from. */
export function cleanedStateOf(html: string, place: PagePlace, vnaId: string) {
  const picture = openSource(html).find({ vnaId });
  const chain = picture?.getAttribute(DERIVED.edit);
  // Changed clips carry an edit note too, so the maker is checked as well.
  if (!picture || !chain || picture.getAttribute(DERIVED.madeBy) !== CLEANED) return undefined;
  const original = fileShown(picture.getAttribute(DERIVED.original), place);
  const file = fileShown(picture.getAttribute('src'), place);
  return original !== null && file !== null ? { original, file, chain } : undefined;
}

/** Every picture of the page that shows the original, or another cleaned copy of it, shows this one. */
export function showCleanedEverywhere(
  html: string,
  place: PagePlace,
  { chain, file, original }: { original: ProjectPath; file: ProjectPath; chain: string },
): { html: string; updated: number } {
  const source = openSource(html);
  let updated = 0;
  for (const picture of source.page.querySelectorAll('img[src]')) {
    const written = picture.getAttribute('src')!;
    const shown = fileShown(written, place);
    const isCleaned = picture.getAttribute(DERIVED.madeBy) === CLEANED;
    // For a cleaned picture the comparison goes by its remembered original, for any other by what
    // it shows. So a page with the original in one place and an older cleaned copy in another has
    // both updated.
    const first = isCleaned ? picture.getAttribute(DERIVED.original) : written;
    // A picture that already shows the new file is left alone and not counted.
    if (!picture.sourceCodeLocation || shown === file || fileShown(first, place) !== original) continue;
    const label = labelOf(picture, original).replace(removalEnding, '');
    // The given chain replaces the picture's own one and is not added to it, since the new file
    // holds just the removals that chain names.
    showCleaned(source, picture, { address: addressLike(written, file, place), original: first!, chain, label });
    updated += 1;
  }
  return { html: source.text(), updated };
}

export interface ClipRequest {
  target: PatchTarget;
  /** The video that the element shows now. */
  asset: ProjectPath;
  file: ProjectPath;
  edit: ClipEdit;
  /** The second of the video before with which the new one begins. */
  mediaStart?: Seconds;
}

/**
 * Points a video at its changed file. The first original is kept through repeated edits, but the
 * edit note and the label ending name just the latest one.
 */
export function derivedClipMarkup(html: string, place: PagePlace, request: ClipRequest) {
  const { asset, edit, file, mediaStart, target } = request;
  const source = openSource(html);
  const video = source.find(target);
  // An element that is not a video yields an empty list, so it ends in the same refusal as a video
  // that shows another file.
  const sources = video?.tagName === 'video' ? [video, ...video.querySelectorAll('source')] : [];
  const showing = sources.find((one) => fileShown(one.getAttribute('src'), place) === asset);
  if (!video || !showing) throw new Refusal("That clip isn't a video any more. Pick it again and retry.");
  const written = showing.getAttribute('src')!;
  const original = video.getAttribute(DERIVED.original) ?? written;
  const elementId = idOf(source, video, asset);
  const label = labelOf(video, fileShown(original, place) ?? asset).replace(clipEnding, '');
  // The new src goes on the video itself even if a source child named the old file, because a
  // video with its own src does not look at its source children.
  setAll(source, video, {
    src: addressLike(written, file, place),
    [DERIVED.madeBy]: CHANGED_CLIP,
    [DERIVED.original]: original,
    [DERIVED.edit]: edit,
    [ATTRIBUTE.label]: `${label} (${clipEdits[edit]})`,
  });
  if (mediaStart !== undefined) {
    // The clip goes on from the same moment, which lies elsewhere in the new file.
    const now = roundForSource(Math.max(0, readMediaStart(video) - mediaStart));
    // The values are built before the first attribute is written, so savedTiming still reads the
    // offsets from before this change. If the clip began at 12 and the new file begins at second
    // 10 of the old one, 2 is written as the media start and noted as wrote, against which later
    // trims are measured.
    setAll(source, video, {
      [DERIVED.timing]: JSON.stringify({ ...savedTiming(video), wrote: now }),
      [ATTRIBUTE.playbackStart]: null,
      [ATTRIBUTE.mediaStart]: String(now),
    });
  }
  return { html: source.text(), vnaId: video.getAttribute(ATTRIBUTE.editId) ?? undefined, elementId };
}

/**
 * Null stands for an attribute that is not there, so writing these values back also restores its
 * absence.
 */
type Offsets = Record<typeof ATTRIBUTE.mediaStart | typeof ATTRIBUTE.playbackStart, string | null>;

/** Where in its original a changed clip would begin by now, with all that was trimmed since. */
function savedTiming(video: HtmlElement): Offsets {
  const now = {
    [ATTRIBUTE.mediaStart]: video.getAttribute(ATTRIBUTE.mediaStart),
    [ATTRIBUTE.playbackStart]: video.getAttribute(ATTRIBUTE.playbackStart),
  } as Offsets;
  const saved = readSaved(video.getAttribute(DERIVED.timing));
  // Without a readable note, the offsets on the element still count from the file it shows.
  if (!saved) return now;
  const offsets = {
    [ATTRIBUTE.mediaStart]: saved[ATTRIBUTE.mediaStart] ?? null,
    [ATTRIBUTE.playbackStart]: saved[ATTRIBUTE.playbackStart] ?? null,
  } as Offsets;
  // A trim made since the change shows as the distance between the present media start and the one
  // written then. If either is missing, this is NaN.
  const trimmed = Number(now[ATTRIBUTE.mediaStart] ?? Number.NaN) - Number(saved.wrote ?? Number.NaN);
  // Written as a negation so that NaN ends here too, together with differences too small to be a
  // trim.
  if (!(Math.abs(trimmed) >= 1e-6)) return offsets;
  // The trim goes to the attribute that the clip used at first. Saved media start 12, wrote 2 and
  // a present value of 3.5 make a trim of 1.5, so the clip would begin at 13.5 in its original.
  const name = offsets[ATTRIBUTE.playbackStart] === null ? ATTRIBUTE.mediaStart : ATTRIBUTE.playbackStart;
  return { ...offsets, [name]: String(roundForSource((parseNumeric(offsets[name]) ?? 0) + trimmed)) };
}

/**
 * An absent attribute, broken JSON and a bare number or string all count as nothing saved, so a
 * damaged note does not stop an edit or a restore.
 */
function readSaved(text: string | null): (Partial<Offsets> & { wrote?: number }) | undefined {
  try {
    const saved = JSON.parse(text ?? 'null') as object | null;
    return saved && typeof saved === 'object' ? saved : undefined;
  } catch {
    return undefined;
  }
}

/** Nothing where no changed picture or clip has that edit id. */
export function restoreOriginalMarkup(html: string, vnaId: string): string | undefined {
  const source = openSource(html);
  const element = source.find({ vnaId });
  const original = element?.getAttribute(DERIVED.original);
  const isClip = element?.getAttribute(DERIVED.madeBy) === CHANGED_CLIP;
  // Cut-outs remember an original as well, but they are layers of their own and have nothing to go
  // back to here.
  if (!element || !original || !(isClip || element.getAttribute(DERIVED.madeBy) === CLEANED)) return undefined;
  const label = element.getAttribute(ATTRIBUTE.label);
  // savedTiming runs while the timing note is still on the element; the note is cleared in the
  // same pass. Without a note the offsets stay as they are, and trims made since the change are
  // kept.
  setAll(source, element, {
    src: original,
    ...(element.hasAttribute(DERIVED.timing) && savedTiming(element)),
    ...(label !== null && { [ATTRIBUTE.label]: plainLabel(label) }),
    [DERIVED.original]: null,
    [DERIVED.edit]: null,
    [DERIVED.madeBy]: null,
    [DERIVED.timing]: null,
  });
  return source.text();
}
