/*
 * Lays a cut-out thing as a layer directly after its picture, with the same placing and fit so
 * that the two coincide. An earlier cut-out can be replaced, in which case its edit id, and its
 * own id where the name still fits, are taken over. Looks and timing are read from the parsed
 * page, the layer is inserted into the source, and styles and motion are then copied in the text.
 * The check in pictureIn and the texture styling serve this path.
 */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { CutoutStyles, CutoutTexture } from '@vantora/studio-contracts/media/pictureCommit.ts';
import { BLEND_MODES, cutoutFilter, maskSizeOf, textureSize } from '@vantora/studio-contracts/media/cutoutLooks.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE, freshEditId } from '../../contract/names.ts';
import { idSelector } from '../../contract/idSelector.ts';
import { removeTweensOf } from '../../gsap/writeTweens.ts';
import { compositionAround } from '../../timing/startTimeResolver.ts';
import { rulesFor } from '../looksOfTag.ts';
import { openSource } from '../openSource.ts';
import { styleLike } from '../shareStyles.ts';
import { editTimelineScript } from '../timelineScript.ts';
import {
  addressLike,
  capitalised,
  CUTOUT,
  DERIVED,
  fileShown,
  idOf,
  labelOf,
  slugOf,
  type PagePlace,
} from './derivedNames.ts';
import { leftBehind, looksOf, moveLike, nameAnchor, placed, tagOf } from './layLike.ts';
import { freeTrackAbove, shownTiming } from './shownTiming.ts';

export interface CutoutRequest {
  target: PatchTarget;
  /** The picture that the element is to show. */
  asset: ProjectPath;
  /** As large as the picture, so that the two lie on each other. */
  file: ProjectPath;
  /** What the thing is called. */
  object: string;
  /** The middle of the thing, as shares of the picture's width and height. */
  origin: { x: number; y: number };
  styles: CutoutStyles;
  /** A cut-out that this one takes the place of. */
  replaces?: string | null;
}

/** The thing alone, in a layer right above its picture: what is put between the two is behind the one and before the other. */
export function cutoutMarkup(html: string, place: PagePlace, request: CutoutRequest) {
  const { asset, file, object, origin, replaces, styles, target } = request;
  const source = openSource(html);
  const picture = pictureIn(source.find(target), asset, place);
  const before = replaces ? source.find({ vnaId: replaces }) : null;
  const isOurs = before?.getAttribute(DERIVED.madeBy) === CUTOUT;
  // Just a layer that was made as a cut-out is taken away; if the edit id leads to something else,
  // that stays and a new layer is made with ids of its own.
  if (before && isOurs) source.remove(before);

  const pictureId = idOf(source, picture, asset);
  const written = picture.getAttribute('src')!;
  // A picture deeper inside its composition gets its times from what surrounds it, so its layer
  // there has no timing attributes and no clip class.
  const isNested = picture.parentElement !== compositionAround(picture);
  const wanted = `${slugOf(object) || 'thing'}-cutout`;
  // Keeping the id keeps styles and tweens that name it in force. The prefix test also accepts a
  // numbered one, such as lamp-cutout-2 for lamp-cutout.
  const id = isOurs && before.id.startsWith(wanted) ? before.id : source.freeId(wanted);
  const vnaId = isOurs ? replaces! : freshEditId();
  const looks = looksOf(picture, rulesFor(source.page, picture));
  const placing = placed(looks, pictureId);
  // Turned or grown around another point than its picture, it would leave it.
  const isTurned =
    moveLike(html, pictureId, id) !== html ||
    ['transform', 'rotate', 'scale', 'transform-origin'].some((name) => looks.all.has(name));
  if (placing.anchor) nameAnchor(source, picture, placing.anchor);

  // The clip class is taken out here and put back for a layer that is not nested, so it is neither
  // doubled nor carried into a nested one.
  const classes = (picture.getAttribute('class') ?? '').split(/\s+/).filter((name) => name && name !== 'clip');
  // Shares become percentages with one decimal: x 0.3333 and y 0.5 give "33.3% 50%".
  const origins = [origin.x, origin.y].map((share) => `${Math.round(share * 1000) / 10}%`).join(' ');
  const layer = Object.entries({
    id,
    [ATTRIBUTE.editId]: vnaId,
    [ATTRIBUTE.label]: `${capitalised(object)} cutout (from ${labelOf(picture, asset)})`,
    ...(isNested ? {} : timesOf()),
    class: [...(isNested ? [] : ['clip']), ...classes].join(' '),
    style: [
      ...looks.own.filter(([name]) => !leftBehind.test(name)).map((one) => one.join(': ')),
      ...placing.declarations,
      ...(isTurned ? [] : [`transform-origin: ${origins}`]),
      ...looks.own.filter(([name]) => name === 'z-index').map((one) => one.join(': ')),
    ].join('; '),
    [DERIVED.madeBy]: CUTOUT,
    [DERIVED.cutFrom]: `#${pictureId}`,
    [DERIVED.original]: picture.getAttribute(DERIVED.original) ?? written,
  });
  const address = addressLike(written, file, place);
  // Fill is what CSS uses when object-fit is not set. The image inside the layer needs the same
  // fit and position as the picture, or the thing would not lie on itself.
  const [fit, position] = [looks.all.get('object-fit') ?? 'fill', looks.all.get('object-position')];
  const filter = cutoutFilter(styles);
  const shown = Object.entries({
    id: `${id}-img`,
    src: address,
    alt: capitalised(object),
    style: [
      ...['position: absolute', 'inset: 0', 'width: 100%', 'height: 100%', `object-fit: ${fit}`],
      ...(position ? [`object-position: ${position}`] : []),
      ...(filter ? [`filter: ${filter}`] : []),
    ].join('; '),
  });
  // The texture is a second layer over the image, hidden from screen readers because it is mere
  // decoration.
  const texture = styles.texture && [
    ['aria-hidden', 'true'] as [string, string],
    ['style', textureStyle(styles.texture, { address, fit, position, written, place })] as [string, string],
  ];
  source.insertAfter(
    picture,
    `<div${tagOf(layer)}><img${tagOf(shown)}>${texture ? `<div${tagOf(texture)}></div>` : ''}</div>`,
  );
  const styled = styleLike(source.text(), pictureId, id);
  // A replacement takes its motion from the cut-out it replaces, so changes made to that motion
  // are kept; a first cut-out takes it from the picture.
  return { html: isOurs ? handMotionOn(styled, before.id, id) : moveLike(styled, pictureId, id), vnaId, elementId: id };

  function timesOf(): Record<string, string> {
    const timing = shownTiming(source.page, picture);
    if (timing.start === null)
      throw new Refusal("This picture's start time couldn't be read, so the cutout can't be timed to it.");
    if (isOurs) before.remove(); // its track is free now
    // Start and duration are resolved numbers, not the picture's written expressions. An unknown
    // duration is left out.
    return {
      [ATTRIBUTE.start]: String(timing.start),
      ...(timing.duration !== null && { [ATTRIBUTE.duration]: String(timing.duration) }),
      [ATTRIBUTE.trackIndex]: String(freeTrackAbove(source.page, picture, timing)),
    };
  }
}

/**
 * With the same id the tweens already speak of the new layer, and copying would double them.
 * Otherwise they are copied first and the old ones removed after, since the copy is made from
 * them.
 */
const handMotionOn = (html: string, id: string, newId: string) =>
  id === newId
    ? html
    : editTimelineScript(moveLike(html, id, newId), (script) => removeTweensOf(script, new Set([idSelector(id)])));

/**
 * Guards against a page that changed in the meantime: a missing element, another tag or another
 * file is refused. Callers rely on this when they read the src without a null check.
 */
export function pictureIn(element: HtmlElement | null, asset: ProjectPath, place: PagePlace): HtmlElement {
  if (element?.tagName !== 'img' || fileShown(element.getAttribute('src'), place) !== asset)
    throw new Refusal('The film shows another picture there by now. Open it again from the picture itself.');
  return element;
}

/**
 * The address is that of the cut-out file, which serves as the mask; written is the picture's own
 * address, after which the texture's address is formed.
 */
interface TexturePlace {
  address: string;
  fit: string;
  position: string | undefined;
  written: string;
  place: PagePlace;
}

/** File names may hold brackets and quotes. */
const urlOf = (address: string) => `url("${address.replaceAll(/["\\\n]/g, (sign) => encodeURIComponent(sign))}")`;

function textureStyle(texture: CutoutTexture, { address, fit, place, position, written }: TexturePlace): string {
  // A tint has to be a full six-digit colour; a short form such as #fff counts as none. This also
  // keeps other text out of the style.
  const tint = /^#[\da-f]{6}$/i.test(texture.tint ?? '') ? texture.tint : null;
  // Held between 0 and 1 with two decimals: 1.7 gives 1, and 0.456 gives 0.46.
  const strength = Math.round(Math.min(1, Math.max(0, texture.strength)) * 100) / 100;
  // The mask cuts the texture to the outline of the thing, so it follows the image's fit and
  // position. Center has to be named, because object-position starts from the middle but
  // mask-position from the top left corner.
  const mask = { image: urlOf(address), size: maskSizeOf(fit), position: position ?? 'center', repeat: 'no-repeat' };
  // A tint is the background colour under the texture, and multiply mixes the two. A blend that is
  // not among the known modes falls back to normal.
  return [
    ...['position: absolute', 'inset: 0', 'pointer-events: none'],
    ...Object.entries(mask).flatMap(([name, value]) => [`-webkit-mask-${name}: ${value}`, `mask-${name}: ${value}`]),
    `background: ${urlOf(addressLike(written, texture.projectPath, place))} ${textureSize(texture.scale)}${tint ? ` ${tint}` : ''}`,
    ...(tint ? ['background-blend-mode: multiply'] : []),
    `mix-blend-mode: ${BLEND_MODES.find((mode) => mode === texture.blend) ?? 'normal'}`,
    `opacity: ${strength}`,
  ].join('; ');
}
