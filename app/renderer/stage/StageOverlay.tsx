import { NO_CROP, parseInsetClipPath } from '@vantora/core/contract/crop.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { useEffect, useEffectEvent, useRef, useState, type MouseEvent, type PointerEvent } from 'react';
import { keyOf } from '../studio/clipKey.ts';
import type { GestureKind } from '../studio/animation/planHandEdit.ts';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { CropBox, CropPresets } from './CropBox.tsx';
import { MotionPathOverlay } from './MotionPathOverlay.tsx';
import { SelectionBox } from './SelectionBox.tsx';
import { SelectionTools } from './SelectionTools.tsx';
import { stageAsks } from '../studio/layers/stageAsks.ts';
import { canRetype, elementAt, elementWithId, groupAround } from '../studio/layers/selectElement.ts';
import { beginGesture, type BoxDrawing, type GestureTarget, type Grip } from './stageGestures.ts';
import { TextToolbar } from './TextToolbar.tsx';
import { useClipOnStage } from './useClipOnStage.ts';
import { boxAround } from './turnedBox.ts';
import { upright, usePlaces } from './usePlaces.ts';
import { useTextEditing } from './useTextEditing.ts';
import { useWidth } from '../frame/useWidth.ts';

const outline = 'pointer-events-none absolute shadow-[0_0_0_1px_var(--accent),0_0_0_2px_rgb(0_0_0/0.24)]';

/** Lies over the picture: chooses what is pressed, moves it with the hand, and lets the person type into it. */
export function StageOverlay() {
  const film = useFilm();
  const area = useRef<HTMLDivElement>(null);
  const size = usePlayer((player) => player.size);
  const width = useWidth(area);
  const scale = width / size.width;
  const playing = usePlayer((player) => player.playing);
  const selection = useStudio((studio) => studio.stageSelection);
  const others = useStudio((studio) => studio.stageOthers);
  const [placeOf, refreshPlaces] = usePlaces();
  const place = selection && placeOf(selection.handle);
  const [hovered, setHovered] = useState<Box | null>(null);
  /** Grows with each press: what was asked before it is no answer after it. */
  const presses = useRef(0);
  const choosing = useRef<Promise<unknown>>(Promise.resolve());
  const [drawing, setDrawing] = useState<BoxDrawing | null>(null);
  const [cropped, setCropped] = useState<string | null>(null);
  if (cropped !== null && cropped !== selection?.handle) setCropped(null);
  const crop = place &&
    cropped !== null && {
      layout: place.layout,
      insets: parseInsetClipPath(place.clipPath ?? '', place.layout) ?? NO_CROP,
    };
  const { editing, typed, begin } = useTextEditing();
  useClipOnStage();

  const pointOf = ({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>) => {
    const { left, top } = area.current!.getBoundingClientRect();
    return { x: (clientX - left) / scale, y: (clientY - top) / scale };
  };
  const fillsFilm = ({ width, height }: Box) => width * height > size.width * size.height * 0.9;

  function follow(kind: GestureKind, press: PointerEvent, target: Promise<GestureTarget | null>, grip?: Grip) {
    presses.current += 1;
    setHovered(null);
    beginGesture({
      kind,
      ...(grip && { grip }),
      press,
      film,
      target,
      scale,
      draw: setDrawing,
      onDone: () => void refreshPlaces().then(() => setDrawing(null)),
    });
  }

  async function choose({ clientX, clientY, shiftKey }: MouseEvent): Promise<GestureTarget | null> {
    const point = pointOf({ clientX, clientY });
    await film.caughtUp();
    const link = film.player.link();
    const { elements, stageSelection: before, stageClip, stageOthers, selectOnStage } = useStudio.getState();
    const pressed = link ? await elementAt(link, point, elements) : null;
    const found = pressed && (await groupAround(link!, pressed, before?.handle, elements));
    const together = before ? [before, ...stageOthers] : [];
    const held = together.some(({ handle }) => handle === found?.selection.handle);
    if (before && found && (shiftKey || (held && stageOthers.length > 0))) {
      // With Shift a press adds to what is chosen, or takes out of it; without, it has hold of all of them.
      const others = shiftKey ? toggle(stageOthers, found.selection, before) : stageOthers;
      const clips = elements.filter(
        ({ vnaId }) => vnaId !== undefined && others.some((other) => other.vnaId === vnaId),
      );
      selectOnStage(before, stageClip, others, clips.map(keyOf));
      return targetOf(before, others);
    }
    selectOnStage(found?.selection ?? null, found?.clip ? keyOf(found.clip) : null);
    if (!found) return null;
    const chosen = found.selection;
    // What fills the picture comes along only once it was chosen: else a press beside a title would drag the scene.
    if (fillsFilm(chosen.boundingBox) && before?.vnaId !== chosen.vnaId) return null;
    return targetOf(chosen);
  }

  async function targetOf(chosen: DomEditSelection, others: readonly DomEditSelection[] = []): Promise<GestureTarget> {
    const link = film.player.link();
    const seen = (await link?.request('probe', [chosen.handle]))?.elements[0];
    const own = seen && upright(seen);
    return { selection: chosen, others, box: own?.rect ?? chosen.boundingBox, angle: own?.angle ?? 0 };
  }

  /** A path runs through the middle of its layer; there a press means the layer. */
  function meansWholePath(event: PointerEvent): boolean {
    const { x, y } = pointOf(event);
    const box = place?.rect;
    const isOnLayer = box && x >= box.x && y >= box.y && x <= box.x + box.width && y <= box.y + box.height;
    return !isOnLayer && (event.target as Element).closest('[data-motion-path]') !== null;
  }

  function press(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0) return;
    film.player.pause();
    const target =
      selection && meansWholePath(event)
        ? targetOf(selection).then((held) => ({ ...held, whole: true }))
        : choose(event);
    choosing.current = target;
    follow('move', event, target);
  }

  function grip(kind: GestureKind, side: Grip, event: PointerEvent) {
    event.stopPropagation();
    if (event.button !== 0 || !selection || !place) return;
    const link = film.player.link();
    const held = { selection, box: place.rect, angle: place.angle ?? 0, ...(crop && { crop }) };
    const find = async () => {
      await film.caughtUp();
      const now = film.player.link();
      if (now === link) return held;
      // A film that was loaded anew knows it by another handle.
      const found =
        now && selection.vnaId && (await elementWithId(now, selection.vnaId, useStudio.getState().elements));
      return found ? { ...(await targetOf(found.selection)), ...(crop && { crop }) } : null;
    };
    follow(kind, event, find(), side);
  }

  async function hover(event: PointerEvent) {
    const link = film.player.link();
    if (event.buttons || playing || !link) return;
    const asked = presses.current;
    const { x, y } = pointOf(event);
    const answer = await link.requestNewest('hover', 'at', [[x, y]]);
    if (!answer) return;
    const [handle] = answer[0] ?? [];
    const found = handle === undefined ? null : await link.requestNewest('hovered', 'probe', [handle]);
    const rect = found?.elements[0]?.rect;
    if (asked === presses.current) setHovered(rect && !fillsFilm(rect) ? rect : null);
  }

  async function retype(event?: MouseEvent) {
    // A double press may be faster than the film tells what was pressed.
    await choosing.current;
    const { stageSelection, elements, selectOnStage } = useStudio.getState();
    if (!stageSelection) return;
    if (event && 'vna-group' in stageSelection.dataAttributes) {
      // It goes into a group, to the member under the pointer.
      const member = await elementAt(film.player.link()!, pointOf(event), elements);
      if (member) selectOnStage(member.selection, member.clip ? keyOf(member.clip) : null);
      return;
    }
    if (canRetype(stageSelection)) await begin(stageSelection);
    else film.edits.onNotice(`“${stageSelection.label}” has no words that can be typed over here.`);
  }

  const begun = useEffectEvent((ask: 'retype' | 'crop') => {
    if (ask === 'retype') void retype();
    else setCropped(selection?.handle ?? null);
  });
  useEffect(() => stageAsks.add((ask) => begun(ask)), []);

  const onScreen = ({ x, y, width, height }: Box) => ({
    left: x * scale,
    top: y * scale,
    width: width * scale,
    height: height * scale,
  });
  const shown = drawing ?? (place?.visible ? { box: place.rect, angle: place.angle ?? 0 } : null);
  const idle = !playing && !editing;
  return (
    <div
      ref={area}
      data-stage-overlay
      className="absolute inset-0 touch-none data-typing:pointer-events-none"
      data-typing={editing ? '' : undefined}
      onPointerDown={press}
      onPointerMove={(event) => void hover(event)}
      onPointerLeave={() => setHovered(null)}
      onDoubleClick={(event) => void retype(event)}
    >
      {/* A picture that zooms is larger than the film: its frame ends with the room around that. */}
      <div className="absolute inset-0 [clip-path:inset(-10px)]">
        {hovered && !drawing && idle && <i className={outline} style={onScreen(hovered)} />}
        {selection && shown && idle && !drawing && !crop && <MotionPathOverlay scale={scale} />}
        {selection && shown && idle && !crop && (
          <SelectionBox {...onScreen(shown.box)} angle={shown.angle} onGrip={grip} />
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
          others.map(({ handle }) => {
            const at = placeOf(handle);
            if (!at?.visible || !place) return null;
            const moved = drawing
              ? { x: drawing.box.x - place.rect.x, y: drawing.box.y - place.rect.y }
              : { x: 0, y: 0 };
            const box = { ...at.rect, x: at.rect.x + moved.x, y: at.rect.y + moved.y };
            return <i key={handle} data-stage-other className={outline} style={onScreen(box)} />;
          })}
        {drawing?.lines.map(({ axis, at }) => (
          <i
            key={`${axis} ${at}`}
            className={`pointer-events-none absolute bg-accent ${axis === 'x' ? 'inset-y-0 w-px' : 'inset-x-0 h-px'}`}
            style={{ [axis === 'x' ? 'left' : 'top']: at * scale }}
          />
        ))}
      </div>
      {selection && shown && idle && !drawing && (
        <SelectionTools
          selection={selection}
          box={onScreen(boxAround(shown.box, shown.angle))}
          room={{ width, height: size.height * scale }}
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
      {editing && typed?.selection && <TextToolbar selection={typed.selection} scale={scale} />}
    </div>
  );
}

/** What the others are once a thing was pressed with Shift; the first one stays what the tools speak of. */
function toggle(others: readonly DomEditSelection[], pressed: DomEditSelection, first: DomEditSelection) {
  if (pressed.handle === first.handle) return others;
  const rest = others.filter(({ handle }) => handle !== pressed.handle);
  return rest.length < others.length ? rest : [...others, pressed];
}
