/*
 * Turns the pointer over the picture into choices, gestures, hover outlines, menus and typing, and
 * draws the boxes and tools for what is chosen. A press joins a queue, asks the film what lies
 * under it, puts the choice in the studio store and gives the gesture its target; the click after
 * it waits in the same queue. Boxes are kept in the film's own pixels and scaled only for drawing.
 * Answers from the film come late and handles change when it is loaded anew, so state is read
 * again after waiting and hover answers older than a press are dropped.
 */
import { insetClipPath, NO_CROP, parseInsetClipPath } from '@vantora/core/contract/crop.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { useEffect, useEffectEvent, useRef, useState, type MouseEvent, type PointerEvent } from 'react';
import { keyOf } from '../studio/clipKey.ts';
import type { GestureKind } from '../studio/animation/planHandEdit.ts';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { isCanvasHeld, useCanvasJobs } from '../studio/canvasJobs.ts';
import { whyImmovable } from '../studio/layers/dragVerdict.ts';
import { elementBeside } from './beside.ts';
import { holdClipsTogether } from './clipsTogether.ts';
import { CropBox, CropPresets, keptPart } from './CropBox.tsx';
import { GestureReadout } from './GestureReadout.tsx';
import { LayersBeside } from './LayersBeside.tsx';
import { beginSweep, type MarqueeDrawing } from './marquee.ts';
import { MarqueeLayer } from './MarqueeLayer.tsx';
import { MotionPathOverlay } from './MotionPathOverlay.tsx';
import { OffStagePart } from './OffStagePart.tsx';
import { PassedFlash } from './PassedFlash.tsx';
import { beginArrow } from './prompt/beginArrow.ts';
import { useOpenNote } from './prompt/PickNote.tsx';
import { useStagePrompt } from './prompt/stagePrompt.ts';
import { useIsRecording } from './recordGesture.ts';
import { SelectionBox } from './SelectionBox.tsx';
import { SelectionTools } from './strip/SelectionTools.tsx';
import { stageAsks } from '../studio/layers/stageAsks.ts';
import { areCaptions, canRetype, elementAt, elementWithId, groupAround } from '../studio/layers/selectElement.ts';
import { beginGesture, type BoxDrawing, type GestureTarget, type Grip } from './stageGestures.ts';
import { StageMenu } from './StageMenu.tsx';
import { TextToolbar } from './TextToolbar.tsx';
import { typeAhead } from './typeAhead.ts';
import { useClipOnStage } from './useClipOnStage.ts';
import { useLettingGo } from './useLettingGo.ts';
import { boundsOf, boxAround, isInside, scaled } from './turnedBox.ts';
import { upright, usePlaces } from './usePlaces.ts';
import { clicked, isNear, isPressedAgain, stepBack, type Press } from './walkDown.ts';
import { useTextEditing } from './useTextEditing.ts';
import { useWidth } from '../frame/useWidth.ts';

const outline = 'pointer-events-none absolute shadow-[0_0_0_1px_var(--accent),0_0_0_2px_rgb(0_0_0/0.24)]';

/** Lies over the picture: chooses what is pressed, moves it with the hand, and lets the person type into it. */
export function StageOverlay() {
  const film = useFilm();
  const area = useRef<HTMLDivElement>(null);
  const size = usePlayer((player) => player.size);
  const width = useWidth(area);
  // Screen pixels for one pixel of the film: a film 1920 wide that is shown 960 wide gives 0.5.
  const scale = width / size.width;
  const playing = usePlayer((player) => player.playing);
  const selection = useStudio((studio) => studio.stageSelection);
  const others = useStudio((studio) => studio.stageOthers);
  const [placeOf, refreshPlaces] = usePlaces();
  const place = selection && placeOf(selection.handle);
  const [hovered, setHovered] = useState<Box | null>(null);
  /** Grows with each press: what was asked before it is no answer after it. */
  const presses = useRef(0);
  // The end of the queue of presses and clicks. Whoever needs to know what is chosen waits for it
  // first, since choosing takes several questions to the film.
  const choosing = useRef<Promise<unknown>>(Promise.resolve());
  // The press under way. It is set when its turn in the queue comes, choose may add to it, and the
  // click takes it out.
  const pressed = useRef<Press | null>(null);
  // The box as the hand has it now, null between gestures. While it is there it goes before the
  // place last measured.
  const [drawing, setDrawing] = useState<BoxDrawing | null>(null);
  const [marquee, setMarquee] = useState<MarqueeDrawing | null>(null);
  // The handle of the thing being cropped, not a mere flag, so that a crop ends as soon as
  // something else is chosen or nothing is.
  const [cropped, setCropped] = useState<string | null>(null);
  if (cropped !== null && cropped !== selection?.handle) setCropped(null);
  const insets = place && parseInsetClipPath(place.clipPath ?? '', place.layout);
  // Needs a measured place as well as the crop mode. A clip path that gives no insets starts from
  // NO_CROP.
  const crop = place && cropped !== null && { layout: place.layout, insets: insets ?? NO_CROP };
  const { editing, typed, begin } = useTextEditing();
  useClipOnStage();
  useLettingGo();
  const isHeld = useCanvasJobs((canvas) => isCanvasHeld(film.path, canvas));
  const isPrompting = useStagePrompt(({ drawn, open }) => drawn !== null || open.at !== 'rest');
  const isNoting = useOpenNote() !== undefined;
  /** The tools would lie over what is to be pointed at, and over what the tool in hand is for. */
  const isPointing = useStudio(({ previewTool }) => previewTool !== 'select');

  // From the window to the film. With the overlay's left edge at 100 and a scale of 0.5, a press
  // at 400 is 600 in the film.
  const pointOf = ({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>) => {
    const { left, top } = area.current!.getBoundingClientRect();
    return { x: (clientX - left) / scale, y: (clientY - top) / scale };
  };
  // Goes by area alone, wherever the box lies. In a film of 1920 by 1080, a box of 1920 by 1000
  // fills it and one of 1900 by 980 just does not.
  const fillsFilm = ({ width, height }: Box) => width * height > size.width * size.height * 0.9;

  // The upright box around a thing as it is turned, which is larger than its own rect unless the
  // angle is a multiple of 90. Nothing comes back while its place is unknown.
  const roomOf = ({ handle }: Pick<DomEditSelection, 'handle'>) => {
    const at = placeOf(handle);
    return at && boxAround(at.rect, at.angle ?? 0);
  };

  // The one way into a gesture, for presses on the picture and on handles alike. The target may
  // still be a promise, so the gesture can begin before the film has answered.
  function follow(
    kind: GestureKind,
    press: PointerEvent,
    target: Promise<GestureTarget | null>,
    more: Pick<Parameters<typeof beginGesture>[0], 'grip' | 'sweep' | 'point'> = {},
  ) {
    // Makes hover answers that are still on their way out of date, so none brings the outline back
    // during the gesture.
    presses.current += 1;
    setHovered(null);
    beginGesture({
      kind,
      ...more,
      press,
      film,
      target,
      scale,
      draw: setDrawing,
      // The drawn box stays until the places are measured again; dropped sooner, the frame would
      // jump back to the old place for a moment.
      onDone: () => void refreshPlaces().then(() => setDrawing(null)),
    });
  }

  // Finds what a press has hold of and changes the choice accordingly. Null means the hand holds
  // nothing that could be moved. The cases below are tried in order, and the early ones leave the
  // choice as it is.
  async function choose({ clientX, clientY, shiftKey, altKey }: MouseEvent): Promise<GestureTarget | null> {
    const point = pointOf({ clientX, clientY });
    const link = film.player.link();
    if (link) await holdClipsTogether(link);
    // Read after the wait above, since the choice may have changed during it.
    const { elements, stageSelection: before, stageClip, stageOthers, selectOnStage } = useStudio.getState();
    const pressedOn = link && (await elementAt(link, point, elements));
    // What lies beside the picture is asked for only when nothing was found at the point itself.
    const top = pressedOn ?? (link ? await elementBeside(link, point, { elements, film: size }) : null);
    const found = top && (await groupAround(link!, top, before?.handle, elements));
    // The handles of what contains the found thing. Without an earlier choice, a find or an answer
    // the list is empty, and nothing counts as lying inside the choice.
    const [around = []] = (before && found && (await link!.request('ancestors', [found.selection.handle]))) || [];
    // The hand has hold of a chosen thing also by what lies in it; a press that moves nothing means that.
    const isAround = ({ boundingBox, handle }: DomEditSelection) => !fillsFilm(boundingBox) && around.includes(handle);
    // For a single choice without Shift. What was found inside waits in inner for the click, and
    // the outer thing stays the target for a drag.
    if (found && before && stageOthers.length === 0 && !shiftKey && isAround(before)) {
      pressed.current!.inner = found;
      return targetOf(before);
    }
    const together = before ? [before, ...stageOthers] : [];
    // True when the press met one of the chosen things or something within one.
    const held = together.some((one) => one.handle === found?.selection.handle || isAround(one));
    // Empty picture and a thing that fills it are treated alike, as ground.
    const isGround = !found || fillsFilm(found.selection.boundingBox);
    // There the hand draws a rectangle, which takes away or adds. Between things chosen together it has hold of them.
    const isChosen = found !== null && before?.handle === found.selection.handle;
    // A ground that is itself chosen is left out here, so it can still be taken hold of with Shift
    // or Alt.
    if (isGround && !isChosen && (shiftKey || altKey)) return null;
    const isBetween = () => isInside(point, boundsOf(together.map(roomOf)));
    // Comes before the choice is replaced, otherwise a press in the gap between two chosen titles
    // would let both go.
    if (isGround && before && stageOthers.length > 0 && isBetween()) return targetOf(before, stageOthers);
    // Pressing one of several without Shift keeps them all, so that they move together.
    if (before && held && !shiftKey && stageOthers.length > 0) return targetOf(before, stageOthers);
    if (before && found && shiftKey) {
      // A press adds to what is chosen, or takes out of it.
      pressed.current!.letsGo = isChosen;
      const others = isChosen ? stageOthers : toggle(stageOthers, found.selection);
      // Clips are matched by vnaId. Without the check for undefined, a clip that has none would
      // match any chosen thing that has none either.
      const clips = elements.filter(
        ({ vnaId }) => vnaId !== undefined && others.some((other) => other.vnaId === vnaId),
      );
      selectOnStage(before, stageClip, others, clips.map(keyOf));
      return targetOf(before, others);
    }
    // A plain press replaces the whole choice; on nothing at all it empties it.
    selectOnStage(found?.selection ?? null, found?.clip ? keyOf(found.clip) : null);
    if (!found) return null;
    const chosen = found.selection;
    // What fills the picture comes along only once it was chosen: else a press beside a title would drag the scene.
    if (fillsFilm(chosen.boundingBox) && before?.vnaId !== chosen.vnaId) return null;
    return targetOf(chosen);
  }

  // Measures afresh instead of trusting the selection's stored box. The main thing is asked for
  // first, so the first element answered is its own. Without an answer the stored box at angle 0
  // is used, and around is left out.
  async function targetOf(chosen: DomEditSelection, others: readonly DomEditSelection[] = []): Promise<GestureTarget> {
    const link = film.player.link();
    const seen = await link?.request(
      'probe',
      [chosen, ...others].map(({ handle }) => handle),
    );
    const own = seen?.elements[0] && upright(seen.elements[0]);
    const around = boundsOf(seen?.elements.map(({ rect }) => rect) ?? []);
    return {
      selection: chosen,
      others,
      box: own?.rect ?? chosen.boundingBox,
      angle: own?.angle ?? 0,
      ...(around && { around }),
    };
  }

  /** A path runs through the middle of its layer; there a press means the layer. */
  function meansWholePath(event: PointerEvent): boolean {
    // Both have to hold: the press lies outside the layer's rect and on the drawn path. Inside the
    // rect it is an ordinary press.
    return !isInside(pointOf(event), place?.rect) && (event.target as Element).closest('[data-motion-path]') !== null;
  }

  function press(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0) return;
    film.player.pause();
    // Measured now, before any waiting, because the picture may have moved or been resized by the
    // time the answer comes.
    const from = pointOf(event);
    const isWhole = selection !== null && meansWholePath(event);
    // Asked for at once: from its release on the film waits for this press itself.
    const caughtUp = film.caughtUp();
    // What the press before it has chosen is known first.
    const target = choosing.current.then(async () => {
      // The film must have caught up before it is asked, or it would answer for a state that is
      // about to change.
      await caughtUp;
      const { stageSelection: chosen } = useStudio.getState();
      // Has to be set before choose runs, which writes inner and letsGo into it.
      pressed.current = { from, isSame: isPressedAgain(event, from, scale) };
      // A repeated press in the same spot and a press on a motion path keep the choice; everything
      // else is looked up anew.
      if (!chosen || (!isWhole && !pressed.current.isSame)) return choose(event);
      return { ...(await targetOf(chosen)), whole: isWhole };
    });
    // A failed press settles as null here, so the next one in the queue does not fail along with
    // it.
    choosing.current = target.catch(() => null);
    follow('move', event, target, {
      sweep: beginSweep({ press: event, link: film.player.link, film: size, pointOf, draw: setMarquee }),
      // An arrow starts from a thing with picture around it; from one that fills the film there is
      // none.
      point: (held) =>
        fillsFilm(held.box) ? null : beginArrow({ film, selection: held.selection, size, scale, from, pointOf }),
    });
  }

  function click(event: MouseEvent) {
    const { detail: clicks } = event;
    const at = pointOf(event);
    // Waits for its own press to have chosen. The press is taken out before use, so it serves one
    // click, and a pointer let go too far from where it went down does not count as a click.
    choosing.current = choosing.current.then(() => {
      const press = pressed.current;
      pressed.current = null;
      return press && isNear(press.from, at, scale) ? clicked(film, press, clicks) : undefined;
    });
  }

  function grip(kind: GestureKind, side: Grip, event: PointerEvent) {
    // The handles lie inside the overlay, whose own press handler would otherwise choose anew from
    // the same event.
    event.stopPropagation();
    if (event.button !== 0 || !selection || !place) return;
    const link = film.player.link();
    // What is held as it stood at the press; a crop in progress travels along with it.
    const held = { selection, box: place.rect, angle: place.angle ?? 0, ...(crop && { crop }) };
    // If the link is still the same after catching up, the measured box holds good. Otherwise the
    // thing is looked up by its vnaId in the new film, and with no id or no match the target is
    // null.
    const find = async () => {
      await film.caughtUp();
      const now = film.player.link();
      if (now === link) return held;
      // A film that was loaded anew knows it by another handle.
      const found =
        now && selection.vnaId && (await elementWithId(now, selection.vnaId, useStudio.getState().elements));
      return found ? { ...(await targetOf(found.selection)), ...(crop && { crop }) } : null;
    };
    follow(kind, event, find(), { grip: side });
  }

  async function hover(event: PointerEvent) {
    const link = film.player.link();
    // A held button belongs to a gesture, and a playing film moves on under the pointer.
    if (event.buttons || playing || !link) return;
    // Compared again once all answers are in. If this is 3 and a press has made it 4 meanwhile,
    // the answer is dropped.
    const asked = presses.current;
    const { x, y } = pointOf(event);
    const answer = await link.requestNewest('hover', 'at', [[x, y]]);
    if (!answer) return;
    const [handle] = answer[0] ?? [];
    const found = handle === undefined ? null : await link.requestNewest('hovered', 'probe', [handle]);
    const isChosen = found !== null && [selection, ...others].some((one) => one?.handle === handle);
    // Of chosen captions a second press means a word. All else that is chosen has its box.
    const isText = isChosen && selection !== null && areCaptions(selection);
    const words = isText ? await link.requestNewest('hovered words', 'caption-words') : null;
    // A chosen thing gets no outline, since it has its box already; for captions the word under
    // the pointer is outlined instead.
    const rect = isChosen ? words?.boxes.find((word) => isInside({ x, y }, word)) : found?.elements[0]?.rect;
    if (asked !== presses.current) return;
    setHovered(rect && !fillsFilm(rect) ? rect : null);
    // The move cursor shows only where a drag would be accepted: over a chosen thing, with the
    // timeline free and nothing immovable in the choice.
    const moves =
      isChosen && film.edits.timelineBlockReason() === null && whyImmovable([selection!, ...others]) === null;
    area.current!.style.cursor = moves ? 'move' : '';
  }

  async function retype(event?: MouseEvent) {
    // Begun before the first wait and ended once typing has started or failed. The words it gives
    // back are sent on to the film, and saves are settled only when the film took them and isWhole
    // is set.
    const end = typeAhead();
    await beginToType(event).finally(async () => {
      const { isWhole, words } = end();
      if (words && (await film.player.link()?.request('text-ahead', words)) && isWhole) void film.saves.settle();
    });
  }

  async function beginToType(event?: MouseEvent) {
    // A double press may be faster than the film tells what was pressed.
    await choosing.current;
    if (event) stepBack();
    const { stageSelection, elements, selectOnStage } = useStudio.getState();
    if (!stageSelection) return;
    // Only a double press goes into a group, as it needs the pointer to tell which member; the
    // member is chosen and typing does not begin yet.
    if (event && 'vna-group' in stageSelection.dataAttributes) {
      // It goes into a group, to the member under the pointer.
      const member = await elementAt(film.player.link()!, pointOf(event), elements);
      if (member) selectOnStage(member.selection, member.clip ? keyOf(member.clip) : null);
      return;
    }
    if (canRetype(stageSelection) || areCaptions(stageSelection)) await begin(stageSelection, event && pointOf(event));
    else film.edits.onNotice(`“${stageSelection.label}” has no words that can be typed over here.`);
  }

  // An effect event sees the selection of the latest render, so the listener below can be added
  // once and still act on what is chosen now.
  const begun = useEffectEvent((ask: 'retype' | 'crop') => {
    if (ask === 'retype') void retype();
    else setCropped(selection?.handle ?? null);
  });
  useEffect(() => stageAsks.add((ask) => begun(ask)), []);

  // The way back from pointOf, for the size as well as the corner: at a scale of 0.5 a box at x
  // 600 is drawn at 300.
  const onScreen = ({ x, y, width, height }: Box) => ({
    left: x * scale,
    top: y * scale,
    width: width * scale,
    height: height * scale,
  });
  // The gesture's box first, then the measured place if the thing can be seen at this moment, else
  // nothing is framed.
  const shown = drawing ?? (place?.visible ? { box: place.rect, angle: place.angle ?? 0 } : null);
  const idle = !useIsRecording() && !playing && !editing;
  const together = selection ? [selection, ...others] : [];
  // Several chosen things share one upright frame, so it is drawn at angle 0 and without handles.
  const bounds = others.length > 0 ? boundsOf(together.map(roomOf)) : null;
  // The gesture draws the main thing's box, and the others follow by the same distance: from x 100
  // to 130, each outline and the shared frame shift by 30.
  const moved =
    drawing && place ? { x: drawing.box.x - place.rect.x, y: drawing.box.y - place.rect.y } : { x: 0, y: 0 };
  // Keeps the choice when the thing under the pointer is part of it, so that a menu does not break
  // up several. Beside everything it still gives the point as long as something is chosen.
  async function chooseForMenu(event: MouseEvent) {
    const point = pointOf(event);
    await film.caughtUp();
    const link = film.player.link();
    const { elements, stageSelection, stageOthers, selectOnStage } = useStudio.getState();
    const pressed = link && (await elementAt(link, point, elements));
    const found = pressed && (await groupAround(link, pressed, stageSelection?.handle, elements));
    const isChosen = [stageSelection, ...stageOthers].some((one) => one && one.handle === found?.selection.handle);
    if (found && !isChosen) selectOnStage(found.selection, found.clip ? keyOf(found.clip) : null);
    return found !== null || stageSelection !== null ? point : false;
  }

  const overlay = (
    <div
      ref={area}
      data-stage-overlay
      className="absolute inset-0 touch-none data-typing:pointer-events-none"
      data-typing={editing ? '' : undefined}
      onPointerDown={press}
      onPointerMove={(event) => void hover(event)}
      onPointerLeave={() => setHovered(null)}
      onClick={click}
      onDoubleClick={(event) => void retype(event)}
    >
      {/* A picture that zooms is larger than the film: its frame ends with the room around that. */}
      <div className="absolute inset-0 [clip-path:inset(var(--beside))]">
        {idle && !drawing && (
          <LayersBeside chosen={together.map(({ handle }) => handle)} film={size} onScreen={onScreen} />
        )}
        {selection?.tagName === 'img' && shown && idle && (
          <OffStagePart
            selection={selection}
            box={shown.box}
            angle={shown.angle}
            clipPath={place?.clipPath}
            film={size}
            onScreen={onScreen}
          />
        )}
        {hovered && !drawing && idle && <i className={outline} style={onScreen(hovered)} />}
        {selection && shown && idle && !drawing && !crop && <MotionPathOverlay scale={scale} />}
        {selection && shown && idle && !crop && (
          <SelectionBox
            {...onScreen(bounds ? { ...bounds, x: bounds.x + moved.x, y: bounds.y + moved.y } : shown.box)}
            angle={bounds ? 0 : shown.angle}
            kept={insets && !bounds && insetClipPath(insets) !== null ? keptPart(insets, place.layout) : undefined}
            onGrip={bounds ? null : grip}
          />
        )}
        {shown && idle && crop && (
          <CropBox
            box={onScreen(shown.box)}
            angle={shown.angle}
            layout={crop.layout}
            insets={drawing?.insets ?? crop.insets}
            onGrip={(side, event) => grip('crop', side, event)}
          />
        )}
        {idle &&
          bounds &&
          together.map(({ handle }) => {
            // Looked up one by one, as some of the chosen may be out of sight at this time and get
            // no outline.
            const at = placeOf(handle);
            if (!at?.visible) return null;
            const box = { ...at.rect, x: at.rect.x + moved.x, y: at.rect.y + moved.y };
            const turned = { ...onScreen(box), rotate: `${at.angle ?? 0}deg` };
            return <i key={handle} data-stage-other className={outline} style={turned} />;
          })}
        {marquee && <MarqueeLayer {...marquee} onScreen={onScreen} />}
        <PassedFlash onScreen={onScreen} />
        {drawing?.lines.map(({ axis, at, from, to }) => (
          <i
            key={`${axis} ${at}`}
            data-stage-snap={axis}
            className="pointer-events-none absolute bg-accent"
            style={
              axis === 'x'
                ? { left: at * scale, top: from * scale, width: 1, height: (to - from) * scale }
                : { left: from * scale, top: at * scale, width: (to - from) * scale, height: 1 }
            }
          />
        ))}
      </div>
      {selection && shown && idle && !drawing && !isHeld && !isPrompting && !isNoting && !isPointing && (
        <SelectionTools
          selection={selection}
          box={scaled(boxAround(shown.box, shown.angle), scale)}
          scale={scale}
          cropTools={
            crop && (
              <CropPresets
                layout={crop.layout}
                onApply={(insets) => void film.edits.handleDomCropCommit(selection, insets).then(refreshPlaces)}
                onDone={() => setCropped(null)}
              />
            )
          }
        />
      )}
      {drawing && drawing.readout.length > 0 && (
        <GestureReadout parts={drawing.readout} box={scaled(boxAround(drawing.box, drawing.angle), scale)} />
      )}
      {editing && typed?.selection && !areCaptions(editing) && (
        <TextToolbar selection={typed.selection} scale={scale} />
      )}
    </div>
  );
  // The whole overlay is the trigger, so a menu can be asked for anywhere on it; it opens after
  // chooseForMenu has answered.
  return <StageMenu trigger={overlay} choose={chooseForMenu} />;
}

/** What the others are once one of them, or a further thing, was pressed with Shift. */
function toggle(others: readonly DomEditSelection[], pressed: DomEditSelection) {
  // A shorter list means the thing was among them and is now out: from a and b, pressing b leaves
  // a, while pressing c gives a, b and c.
  const rest = others.filter(({ handle }) => handle !== pressed.handle);
  return rest.length < others.length ? rest : [...others, pressed];
}
