/*
 * Lays a small bar of buttons over a clip, shown on hover or focus once the clip is at least 160
 * pixels wide. Most buttons hand the clip to the film's edits or to a wish hook, and the playhead
 * is read at the press, not at the render. Speed and volume open in a popover fixed to where its
 * button stood, and the last menu is reached by sending a context menu event up from the button.
 * The bar keeps its own presses, double clicks and keys from the clip beneath it.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useState, type ComponentPropsWithRef } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useFlag } from '../../frame/flags.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { seamBeside } from '../../studio/tracks/seams.ts';
import { openPicker } from '../transitions/openPicker.ts';
import { ClipTools } from '../../stage/ClipTools.tsx';
import { askAbout, useOpenScript, useRemoveBackground } from './clipWishes.ts';

/** What people do most with a clip, on its strip. A short clip has them in its menu alone. */
export function ClipActions({ clip }: { clip: TimelineElement }) {
  // `player.playhead.time()` is called inside the click handler, so a split lands where the
  // playhead is at that moment and the bar need not follow playback.
  const { edits, player } = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  const { label, hidden, tag, timelineLocked } = clip;
  // Speed and volume make sense only for these two tags; an image gets no tools button.
  const plays = tag === 'video' || tag === 'audio';
  const hasTransitions = useFlag('desktop-transitions');
  const seam = useStudio(({ elements }) => (hasTransitions ? seamBeside(clip, elements) : undefined));
  const openScript = useOpenScript(clip);
  const removeBackground = useRemoveBackground(clip);
  // Showing and deleting stay visible but disabled without this, while background removal, the
  // tools and the transition leave the bar. Splitting has its own rule: absent on a locked clip,
  // disabled while edits are refused. Asking, the script and the menu do not depend on it.
  const mayEdit = refused === null && !timelineLocked;
  return (
    <span className="@container pointer-events-none absolute inset-0 z-3">
      <span
        data-clip-actions
        className="pointer-events-auto absolute right-1 bottom-1 hidden rounded-[5px] bg-(--scrim-film) px-0.5 text-white @min-[160px]:group-focus-within/clip:flex @min-[160px]:group-hover/clip:flex"
        // What is pressed here is meant for the clip's tools, not for the clip.
        onPointerDown={(event) => event.stopPropagation()}
        onDoubleClick={(event) => event.stopPropagation()}
        onKeyDown={(event) => event.stopPropagation()}
      >
        {hidden && (
          <Action
            icon="eye"
            label={`Show ${label}`}
            disabled={!mayEdit}
            onClick={() => edits.onToggleElementHidden(keyOf(clip), false)}
          />
        )}
        <Action icon="chat" label={`Ask about ${label}`} onClick={() => askAbout(clip)} />
        {removeBackground && mayEdit && (
          <Action icon="removeBackground" label={`Remove background from ${label}`} onClick={removeBackground} />
        )}
        {plays && mayEdit && <ClipToolsPopover clip={clip} />}
        {seam && mayEdit && (
          <Action icon="transition" label="Add a transition" onClick={() => openPicker(seam, 'clip_menu')} />
        )}
        {openScript && <Action icon="script" label={`Script for ${label}`} text="Script" onClick={openScript} />}
        <Action
          icon="trash"
          label={`Delete ${label}`}
          disabled={!mayEdit}
          onClick={() => edits.onDeleteElement(clip)}
        />
        <Action
          icon="more"
          label={`More actions for ${label}`}
          onClick={({ currentTarget }) => {
            // The button's lower left corner becomes the pointer position of the event, so the
            // menu can open beneath the button and not where the mouse happens to be.
            const { left: clientX, bottom: clientY } = currentTarget.getBoundingClientRect();
            // It has to bubble, because the menu listens further up the tree and the button itself
            // has no handler for it.
            currentTarget.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, clientX, clientY }));
          }}
        />
        {!timelineLocked && (
          <Action
            icon="scissors"
            label={`Split ${label} at the playhead`}
            disabled={refused !== null}
            onClick={() => edits.onSplitElement(clip, player.playhead.time())}
          />
        )}
      </span>
    </span>
  );
}

/**
 * Pairs the speed button with the clip's tools. The button's click measures its place before the
 * tools are shown there.
 */
function ClipToolsPopover({ clip }: { clip: TimelineElement }) {
  // The clip changes its length under the hand, and its buttons go with the pointer: the tools stay where they opened.
  const [anchor, setAnchor] = useState<{ getBoundingClientRect: () => DOMRect }>();
  return (
    <Popover
      aria-label={`Speed, level and fades of ${clip.label}`}
      side="top"
      anchor={anchor}
      trigger={
        <Action
          icon="speed"
          label="Change speed or volume"
          onClick={({ currentTarget }) => {
            // Measured at once, as the button may be hidden or moved later; the rectangle is a
            // snapshot that does not follow the element.
            const place = currentTarget.getBoundingClientRect();
            // The anchor is an object with a `getBoundingClientRect` that gives back the same
            // rectangle each time, which is all that positioning needs from an element.
            setAnchor({ getBoundingClientRect: () => place });
          }}
        />
      }
    >
      <ClipTools clip={clip} />
    </Popover>
  );
}

/**
 * Takes the props of a button, `ref` included, so that an action can also serve as the trigger of
 * a popover, which has to pass its own handlers in.
 */
interface ActionProps extends ComponentPropsWithRef<'button'> {
  icon: IconName;
  label: string;
  /** A word beside the icon, where the clip has room for it. */
  text?: string;
}

/**
 * What the caller passes is spread after the defaults and may replace them, but `className` comes
 * last and stays fixed. The button is out of the tab order, so that Tab does not have to walk
 * through the bar of each clip.
 */
function Action({ icon, label, text, ...rest }: ActionProps) {
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={label}
      title={label}
      {...rest}
      className="flex h-5 min-w-[22px] items-center justify-center gap-1 rounded-[4px] hover:bg-white/15 disabled:opacity-40"
    >
      <Icon name={icon} size={14} />
      {text && <span className="hidden pr-1.5 text-micro @min-[260px]:inline">{text}</span>}
    </button>
  );
}
