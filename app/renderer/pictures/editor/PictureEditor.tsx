/*
 * Runs the full-window picture editor, from opening a request to committing or cancelling it.
 * PictureEditor watches which request is open and mounts one EditorScreen for it in the document
 * body. The screen creates the editor, which holds selection, fills and progress in a store, and a
 * separate store for the looks; keys, buttons and the PointerLayer all act through the editor's
 * methods. PointerLayer turns screen positions into picture pixels before passing on clicks, boxes
 * and strokes. Done leads through the editor to commitPicture.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { KeyCap } from '@vantora/kit/marks/KeyCaps.tsx';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { ChromeIsland } from '@vantora/kit/popups/ChromeIsland.tsx';
import { useDialogFocus } from '@vantora/kit/surfaces/useDialogFocus.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, useEffectEvent, useRef, useState, type PointerEvent } from 'react';
import { createPortal } from 'react-dom';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { changeCutout, plainCutout, resolveCutout } from '../cutout/cutoutStyles.ts';
import { CutoutPreview } from '../cutout/CutoutPreview.tsx';
import { CutoutStyleControls } from '../cutout/CutoutStyleControls.tsx';
import { commitPicture } from '../commitPicture.ts';
import { DownloadLine } from '../models/DownloadLine.tsx';
import { readyPictureTools } from '../models/pictureTools.ts';
import { closePictureEditor, usePictureEdit, type PictureRequest } from '../pictureEdit.ts';
import { pictureVerbs } from '../pictureVerbs.data.ts';
import { canCycle, type PicturePoint } from '../selection/selection.ts';
import { clickAgentOf } from './clickAgent.ts';
import { createEditor, type Editor } from './createEditor.ts';
import { editorKey, type EditorKey } from './editorKeys.ts';
import { BRUSH_SIZES, EditorStrip, type Brush } from './EditorStrip.tsx';
import { PictureLayers } from './PictureLayers.tsx';

/** A press that moves less is a click. Screen pixels. */
const SLACK = 4;

/** The whole window for one picture, while one is worked on. */
export function PictureEditor() {
  const { path } = useFilm();
  const open = usePictureEdit((state) => state.open);
  // It belongs to this film, and is not found open in the next one.
  useEffect(() => closePictureEditor, [path]);
  // The key gives each opened request a fresh screen. The editor, the agent and the looks are
  // created once per mount, so without it a second request would inherit those of the first.
  return open && createPortal(<EditorScreen key={open.id} request={open.request} />, document.body);
}

function EditorScreen({ request }: { request: PictureRequest }) {
  // A store instead of plain state, because the editor below is created once and its styles
  // callback would keep seeing the first draft. getState() reads the draft as it is when the
  // callback runs.
  const [styles] = useState(() => createStore(() => plainCutout));
  const cutout = useStore(styles);
  const [agent] = useState(() => clickAgentOf(request));
  const [editor] = useState(() =>
    createEditor({
      request,
      engine: desktop.image,
      clickAgent: agent,
      ready: readyPictureTools,
      // A video gets no looks. For a still picture the chosen texture is brought into the project
      // at this point, so this may take a while or reject.
      styles: async () => (request.video ? undefined : resolveCutout(styles.getState(), request.project.path)),
      commit: (change) => commitPicture(request, change),
      close: closePictureEditor,
    }),
  );
  // The whole dialog, for keeping the focus; room is the picture's own box, which gets the focus
  // at the start.
  const layer = useRef<HTMLDivElement>(null);
  const room = useRef<HTMLDivElement>(null);
  const state = useStore(editor.store);
  const { verb, picture, preview, past, fills, busy, notice, failed, selection } = state;
  const [view, setView] = useState<'edit' | 'preview'>('edit');
  const [brush, setBrush] = useState<Brush>({ on: false, mode: 'keep', size: 18 });
  const [original, setOriginal] = useState(false);
  // The picture's size as reported by the layers, used until the editor's store has the picture.
  const [seen, setSeen] = useState<Size>();
  const address = useFileAddress(request.project.id)(request.assetPath);
  // For a video the request brings the picture to work on; otherwise it is the asset's own file.
  const source = request.video?.picture ?? address;
  const name = (request.video ?? request).assetPath.split('/').at(-1);
  // The preview view counts only once there is a mask and while the verb is not removeObject. The
  // chosen view itself is kept, so it takes effect again when the verb changes back.
  const solo = view === 'preview' && verb !== 'removeObject' && preview !== null;

  useDialogFocus({ open: true, onClose: editor.cancel, container: layer });
  // Starts the editor and the listeners, and undoes both on leaving. A request may have no click
  // agent, hence the optional calls.
  useEffect(() => {
    void editor.begin();
    room.current?.focus();
    agent?.open();
    const stop = agent?.onProgress(editor.heard);
    const deafen = desktop.image.onProposedSelection(({ asset, projectPath, ...found }) => {
      // Proposals arrive for whatever picture they were made for; those for another asset or
      // project are dropped.
      if (asset === request.assetPath && projectPath === request.project.path) editor.propose(found);
    });
    return () => {
      editor.end();
      stop?.();
      deafen();
      agent?.close();
    };
  }, [editor, agent, request]);

  // One action for each name that editorKey can return. The Record type makes a missing one a type
  // error.
  const act: Record<EditorKey, () => unknown> = {
    cancel: editor.cancel,
    done: editor.done,
    undo: editor.undo,
    next: () => editor.mark({ type: 'cycle', step: 1 }),
    previous: () => editor.mark({ type: 'cycle', step: -1 }),
    // Steps by a quarter and stops at the limits: 18 becomes 14.4, while 4.5 would become 3.6 and
    // is held at 4. Sizes need not be whole numbers.
    smaller: () => setBrush((now) => ({ ...now, size: Math.max(BRUSH_SIZES.min, now.size / 1.25) })),
    larger: () => setBrush((now) => ({ ...now, size: Math.min(BRUSH_SIZES.max, now.size * 1.25) })),
    remove: editor.remove,
    brush: () => setBrush((now) => ({ ...now, on: !now.on })),
    nothing: () => undefined,
  };
  // An effect event sees the selection, verb and actions of the latest render, although the
  // listener that calls it is attached just once.
  const press = useEffectEvent((event: KeyboardEvent) => {
    const at = event.target as Element;
    // Text fields, selects and open popups handle their own typing, so nothing is taken from them.
    if (at.closest?.('input, textarea, select, [data-kit-popup]')) return;
    // The picture's box has a role itself and would fail the second test, so it is compared first.
    // Anything else that is neither a button nor has a role counts as the picture too.
    const isOnPicture = at === room.current || !at.matches?.('button, [role]');
    // A control keeps its own keys; the Tab key goes on where there is nothing to step through.
    if (event.key === 'Tab' && !(isOnPicture && canCycle(selection))) return;
    // Enter, Space and the arrows stay with a focused control. Other keys, such as the brackets,
    // still reach the editor from there.
    if (!isOnPicture && /^(?:Enter| |Arrow.*)$/.test(event.key)) return;
    // From here on the key belongs to the editor, even if it turns out to mean nothing, and
    // neither the page nor the studio below gets it.
    event.preventDefault();
    event.stopPropagation();
    // A held key acts once, so holding it does not undo or commit repeatedly. The brackets are let
    // through to repeat.
    if (!event.repeat || event.key === '[' || event.key === ']') void act[editorKey(event, verb)]();
  });
  useEffect(() => {
    const hear = (event: KeyboardEvent) => press(event);
    // Listening in the capture phase puts the editor ahead of handlers further down the page. The
    // removal must pass the same flag, or the listener would stay.
    window.addEventListener('keydown', hear, true);
    return () => window.removeEventListener('keydown', hear, true);
  }, []);

  const size = picture ?? seen;
  // The box is as wide as fits without growing taller than its room: at 1600 by 800 the ratio is
  // 2, so the width is capped at 200cqh, which makes the height 100cqh. With no size yet, the box
  // fills the room.
  const ratio = size && size.width / size.height;
  return (
    <ChromeIsland
      ref={layer}
      chrome="night"
      role="dialog"
      aria-modal
      aria-label={`${name}, picture editor`}
      data-picture-editor
      data-hides-nib
      className="fixed inset-0 z-(--layer-words) grid grid-rows-[52px_minmax(0,1fr)_auto_44px] justify-items-center bg-stage text-ink max-[1000px]:grid-rows-[52px_minmax(0,1fr)_auto_16px]"
    >
      <header className="clear-of-buttons-left clear-of-buttons-right relative w-full">
        <i className="drag-region absolute inset-x-0 top-0 h-10" />
        <div className="relative grid h-full grid-cols-[1fr_auto_1fr] items-center px-4 [&_button]:no-drag">
          <div className="flex min-w-0 items-center gap-1.5">
            <Button onClick={editor.cancel} disabled={busy === 'commit'}>
              Cancel
            </Button>
            <span className="truncate text-tool text-ink-3">{name}</span>
          </div>
          <div role="group" aria-label="What to do" className="flex gap-0.5 text-read">
            {pictureVerbs
              .filter((one) => !request.video || one.verb === 'cutOut')
              .map((one) => (
                <button
                  key={one.verb}
                  type="button"
                  aria-pressed={one.verb === verb}
                  disabled={busy !== null}
                  onClick={() => void editor.setVerb(one.verb)}
                  className="h-tool rounded-control px-[9px] font-strong text-ink-3 hover:text-ink aria-pressed:bg-chosen aria-pressed:text-ink"
                >
                  {one.tab}
                </button>
              ))}
          </div>
          <div className="flex items-center justify-end gap-2">
            <IconButton label="Undo" disabled={past.length + fills.length === 0 || busy !== null} onClick={editor.undo}>
              <Icon name="undo" />
            </IconButton>
            <Button
              kind="go"
              busy={busy === 'commit'}
              disabled={!picture || busy === 'fill'}
              onClick={() => void editor.done()}
            >
              {busy === 'commit' ? 'Saving' : 'Done'}
            </Button>
          </div>
        </div>
      </header>
      <div className="@container-size grid size-full min-h-0 place-items-center">
        <div
          ref={room}
          tabIndex={0}
          aria-label="Picture"
          role="application"
          className="relative touch-none overflow-hidden rounded-[3px] outline-offset-2 select-none"
          style={
            ratio
              ? { width: `min(100cqw - 48px, ${100 * ratio}cqh)`, aspectRatio: ratio }
              : { width: 'calc(100cqw - 48px)', height: '100cqh' }
          }
        >
          <PictureLayers editor={editor} source={source} solo={solo} original={original} onSize={setSeen}>
            {source && preview && verb !== 'removeObject' && (
              <CutoutPreview draft={cutout} source={source} mask={preview} solo={solo} />
            )}
          </PictureLayers>
          {!solo && size && <PointerLayer editor={editor} brush={brush} size={size} />}
        </div>
      </div>
      <div className="relative flex max-w-full flex-col items-center">
        {(failed ?? notice) !== null && (
          <div
            role="alert"
            className="absolute bottom-[calc(100%+8px)] flex w-max max-w-[90vw] items-center gap-2 rounded-panel bg-raised px-3 py-2 text-tool shadow-pop"
          >
            <Icon name="warn" size={15} className="flex-none text-failed" />
            {failed ?? notice}
            {failed && <TextButton onClick={() => void editor.begin()}>Try again</TextButton>}
          </div>
        )}
        <DownloadLine />
        <EditorStrip
          editor={editor}
          view={view}
          onView={setView}
          brush={brush}
          onBrush={(change) => setBrush((now) => ({ ...now, ...change }))}
          onOriginal={setOriginal}
          styles={
            !request.video && (
              <CutoutStyleControls
                draft={cutout}
                change={(change) => styles.setState((draft) => changeCutout(draft, change), true)}
              />
            )
          }
        />
      </div>
      <p className="flex items-center gap-5.5 text-tool text-ink-3 max-[1000px]:hidden">
        <span>{verb === 'removeBackground' ? 'Click a thing to keep it' : 'Click a thing to choose it'}</span>
        {[
          ['shift', 'adds'],
          ['alt', 'takes away'],
          ...(verb === 'removeBackground' ? [] : [['tab', 'a larger or smaller part']]),
        ].map(([key, meaning]) => (
          <span key={key} className="flex items-center gap-[7px]">
            <KeyCap>{key}</KeyCap> {meaning}
          </span>
        ))}
      </p>
    </ChromeIsland>
  );
}

/**
 * One press from pointer down to release, bound to the pointer that began it.
 */
interface Drag {
  id: number;
  from: PicturePoint;
  /** Screen pixels, from the layer's corner. */
  points: PicturePoint[];
  /**
   * Stays true once the pointer has gone beyond SLACK, so returning to the start does not turn a
   * drag back into a click.
   */
  moved: boolean;
}

/** Clicks, boxes and strokes of the hand. */
function PointerLayer({ editor, brush, size }: { editor: Editor; brush: Brush; size: Size }) {
  const area = useRef<HTMLDivElement>(null);
  const picture = useStore(editor.store, (state) => state.picture);
  const asked = useStore(editor.store, (state) => state.asked);
  const verb = useStore(editor.store, (state) => state.verb);
  const points = useStore(editor.store, (state) => state.selection.prompts.points);
  const filled = useStore(editor.store, (state) => state.fills.length > 0);
  const [drag, setDrag] = useState<Drag | null>(null);
  const [pointer, setPointer] = useState<PicturePoint | null>(null);
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A timer still waiting must not call the editor after the layer is gone.
  useEffect(() => () => clearTimeout(resting.current), []);

  // From window coordinates to screen pixels within the layer, which covers the picture exactly.
  const placeOf = ({ clientX, clientY }: PointerEvent): PicturePoint => {
    const { left, top } = area.current!.getBoundingClientRect();
    return [clientX - left, clientY - top];
  };
  // Picture pixels per screen pixel: a picture 2000 wide shown at 500 gives 4. It is measured at
  // each call because the layer changes with the window.
  const scale = () => size.width / area.current!.clientWidth;
  const toPicture = ([x, y]: PicturePoint): PicturePoint => {
    // Held to the last valid pixel: at a scale of 4 and a width of 2000, x = 500 gives 2000 and
    // becomes 1999, and x = -10 becomes 0. A captured pointer can go outside the layer, so both
    // ends are needed.
    const within = (value: number, most: number) => Math.round(Math.max(0, Math.min(value * scale(), most - 1)));
    return [within(x, size.width), within(y, size.height)];
  };
  // Marks placed in percent stay on their spot when the window is resized.
  const percent = ([x, y]: PicturePoint) => ({
    left: `${(100 * x) / size.width}%`,
    top: `${(100 * y) / size.height}%`,
  });

  function move(event: PointerEvent) {
    const at = placeOf(event);
    setPointer(at);
    if (drag?.id === event.pointerId) {
      // Measured in a straight line from the start: 3 across and 2 down is about 3.6 and still a
      // click, 4 across and 3 down is 5 and a drag.
      const far = Math.hypot(at[0] - drag.from[0], at[1] - drag.from[1]) > SLACK;
      setDrag({ ...drag, points: [...drag.points, at], moved: drag.moved || far });
      return;
    }
    clearTimeout(resting.current);
    // Each move restarts the wait, so the editor is asked about a place only after the pointer has
    // rested there for 60 ms.
    if (!brush.on && picture) resting.current = setTimeout(() => void editor.hover(toPicture(at)), 60);
  }

  function release(event: PointerEvent) {
    // Ignores a second finger, and a release whose drag was cancelled or never started here.
    if (drag?.id !== event.pointerId) return;
    setDrag(null);
    const at = placeOf(event);
    if (brush.on) {
      // Radius and points are both converted to picture pixels: a brush of 18 at a scale of 4 has
      // a radius of 72. A press without a move gives a stroke of a single point.
      const stroke = { mode: brush.mode, radius: brush.size * scale(), points: drag.points.map(toPicture) };
      return editor.mark({ type: 'stroke', stroke });
    }
    const [from, to] = [toPicture(drag.from), toPicture(at)];
    // Removing the background knows no boxes, so a long drag there counts as a click at the place
    // of release.
    if (drag.moved && verb !== 'removeBackground') {
      // A box may be drawn in any direction. Sorting puts the smaller values first: from 300, 200
      // to 100, 400 gives [100, 200, 300, 400].
      const [xs, ys] = [[from[0], to[0]].toSorted((a, b) => a - b), [from[1], to[1]].toSorted((a, b) => a - b)];
      return editor.mark({ type: 'box', box: [xs[0]!, ys[0]!, xs[1]!, ys[1]!] });
    }
    // Alt wins when both keys are held. Without either, the click starts a new selection.
    editor.click(to, event.altKey ? 'subtract' : event.shiftKey ? 'add' : 'replace');
  }

  // The latest point of the drag, used as the moving corner of the dashed box; undefined while
  // nothing is pressed.
  const [end] = drag?.points.slice(-1) ?? [];
  return (
    <div
      ref={area}
      data-picture-pointer
      className={`absolute inset-0 ${brush.on ? 'cursor-none' : 'cursor-pointer'}`}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        // With the pointer captured, moves and the release keep coming here even when the hand
        // slips off the picture, so a drag is not left hanging.
        event.currentTarget.setPointerCapture(event.pointerId);
        clearTimeout(resting.current);
        const from = placeOf(event);
        setDrag({ id: event.pointerId, from, points: [from], moved: false });
      }}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => setDrag(null)}
      onPointerLeave={() => {
        // Hides the brush ring. The waiting timer is stopped before the hover is cleared, or it
        // would bring back a highlight after the pointer has left.
        setPointer(null);
        clearTimeout(resting.current);
        void editor.hover(null);
      }}
    >
      {!filled &&
        points.map((point) => (
          <i
            key={String(point)}
            className="pointer-events-none absolute size-[11px] -translate-1/2 rounded-full bg-accent shadow-[0_0_0_2px_var(--color-agent-eye),0_0_0_3.5px_var(--color-film)]"
            style={percent(point)}
          />
        ))}
      {drag?.moved && !brush.on && verb !== 'removeBackground' && end && (
        <i
          className="pointer-events-none absolute border border-dashed border-film"
          style={{
            left: Math.min(drag.from[0], end[0]),
            top: Math.min(drag.from[1], end[1]),
            width: Math.abs(end[0] - drag.from[0]),
            height: Math.abs(end[1] - drag.from[1]),
          }}
        />
      )}
      {brush.on && drag && (
        <svg aria-hidden className="pointer-events-none absolute inset-0 size-full fill-none opacity-40">
          <polyline
            points={drag.points.join(' ')}
            strokeWidth={brush.size * 2}
            strokeLinecap="round"
            strokeLinejoin="round"
            className={brush.mode === 'keep' ? 'stroke-accent' : 'stroke-failed'}
          />
        </svg>
      )}
      {brush.on && pointer && (
        <i
          className={`pointer-events-none absolute -translate-1/2 rounded-full border-2 ${brush.mode === 'keep' ? 'border-film' : 'border-failed'}`}
          style={{ left: pointer[0], top: pointer[1], width: brush.size * 2, height: brush.size * 2 }}
        />
      )}
      {asked && (
        <span
          data-nib-at-click
          role="status"
          className="pointer-events-none absolute flex translate-x-3 -translate-y-1/2 items-center gap-1 transition-[left,top] duration-(--time-move)"
          style={percent(asked.at)}
        >
          <Zibbo size={26} />
          <span className="rounded-control bg-raised px-2 py-1 text-micro">
            {asked.round === 'looking' ? 'Looking at what you mean' : 'Making sure'}
          </span>
        </span>
      )}
    </div>
  );
}
