/*
 * Shows one idea of a list in a dialog, with its film, its words, an optional action and steps to
 * its neighbours. The parent holds the index: arrows and buttons only ask for another through
 * onStep, and a new idea.key mounts a new Film. Closing has two stages, first the local open state
 * and then, once the fade is over, onClose. Film takes its shape from the idea, the still or the
 * video's metadata, and previewSize turns that and the window into pixels.
 */
import { Dialog } from '@base-ui/react/dialog';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextLink } from '@vantora/kit/controls/TextLink.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useFloatingLayer } from '@vantora/kit/popups/floatingLayer.ts';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useEffect, useRef, useState, useSyncExternalStore, type KeyboardEvent } from 'react';
import type { Idea } from '../../frame/hosts/hosts.ts';
import { usePlayableVideo } from '../../media/playableVideo.ts';
import { FromVideo } from './FromVideo.tsx';
import { previewSize } from './previewSize.ts';

interface IdeaPreviewProps {
  ideas: readonly Idea[];
  index: number;
  onStep: (index: number) => void;
  onClose: () => void;
  action: { label: string; run: () => void } | undefined;
}

const fade =
  'transition-opacity duration-(--time-move) data-ending-style:opacity-0 data-ending-style:duration-(--time-leave) data-starting-style:opacity-0';
/**
 * The sign is the direction through the list. A key that is missing here gives undefined, which
 * press lets through untouched.
 */
const steps: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

/** An idea, large, with the one before and the one after it. */
export function IdeaPreview({ action, ideas, index, onClose, onStep }: IdeaPreviewProps) {
  // Kept here so that the fade can play: onClose, on which the parent may unmount the dialog,
  // waits for onOpenChangeComplete.
  const [open, setOpen] = useState(true);
  const layer = useFloatingLayer();
  const card = useRef<HTMLDivElement>(null);
  const idea = ideas[index]!;
  const leave = () => setOpen(false);

  // Runs in the capture phase, so arrows step through the ideas before a control inside the popup,
  // such as the video's own, can take them.
  function press(event: KeyboardEvent) {
    const step = steps[event.key];
    if (!step || event.altKey || event.ctrlKey || event.metaKey) return;
    // The key is swallowed at either end of the list too, where ideas[index + step] is undefined
    // and no step follows.
    event.preventDefault();
    event.stopPropagation();
    if (ideas[index + step]) onStep(index + step);
  }
  const step = (by: number, label: string, icon: 'chevronLeft' | 'chevronRight') => (
    <IconButton
      label={label}
      size="home"
      disabled={!ideas[index + by]}
      onClick={() => onStep(index + by)}
      className={`absolute top-1/2 -translate-y-1/2 bg-raised! shadow-pop ${by < 0 ? 'right-full mr-6' : 'left-full ml-6'}`}
    >
      <Icon name={icon} size={18} />
    </IconButton>
  );
  return (
    <Dialog.Root open={open} onOpenChange={setOpen} onOpenChangeComplete={(isOpen) => !isOpen && onClose()}>
      <Dialog.Portal container={layer}>
        <Dialog.Backdrop className={`fixed inset-0 z-(--layer-dialog) bg-scrim ${fade}`} />
        <Dialog.Viewport className="fixed inset-0 z-(--layer-dialog) grid place-items-center">
          <Dialog.Popup
            ref={card}
            aria-modal
            aria-label={`Preview: ${idea.name}`}
            data-kit-popup
            data-idea-preview={idea.key}
            initialFocus={card}
            onKeyDownCapture={press}
            className={`relative rounded-sheet bg-raised p-4 text-body text-ink shadow-dialog outline-none ${fade}`}
          >
            <Film key={idea.key} idea={idea}>
              {step(-1, 'Previous idea', 'chevronLeft')}
              {step(1, 'Next idea', 'chevronRight')}
            </Film>
            <div className="mt-3.5 flex items-center gap-4">
              <div className="min-w-0 flex-1">
                <h2 className="line-clamp-2 font-strong">{idea.name}</h2>
                {idea.details && (
                  <p className="truncate text-read text-ink-2">
                    {idea.link ? <TextLink href={idea.link}>{idea.details}</TextLink> : idea.details}
                  </p>
                )}
              </div>
              {action && (
                <Button
                  kind="solid"
                  size="home"
                  icon={<Icon name="remix" />}
                  onClick={() => {
                    // Starts the fade and then runs the action at once, without waiting for
                    // onClose.
                    leave();
                    action.run();
                  }}
                >
                  {action.label}
                </Button>
              )}
            </div>
            <FromVideo moment={/^moment:(.+)/.exec(idea.key)?.[1]} onUse={leave} />
            <Dialog.Close
              render={
                <IconButton label="Close" size="home" side="left" className="fixed top-4 right-4 bg-raised! shadow-pop">
                  <Icon name="close" size={18} />
                </IconButton>
              }
            />
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

/** As large as the window allows; the film itself says what shape it has. */
function Film({ children, idea }: { idea: Idea; children: React.ReactNode }) {
  // Starts afresh for each idea, as Film is keyed by it. 16 / 9 holds until the still or the video
  // tells its true shape.
  const [shape, setShape] = useState(idea.shape ?? 16 / 9);
  const calm = useReducedMotion();
  // An empty clip is passed on as undefined, the same as having no video.
  const { hasFailed, video } = usePlayableVideo(idea.clip || undefined);
  const size = previewSize(shape, useWindowSize());
  // A still gives the shape even when the clip never loads; the video's metadata can set it too,
  // and whichever comes last counts.
  useEffect(() => {
    if (!idea.still) return;
    const still = Object.assign(new Image(), { src: idea.still });
    still.addEventListener('load', () => setShape(still.naturalWidth / still.naturalHeight));
  }, [idea.still]);
  // 32 is the card's padding of 16 at both sides: a card 760 wide leaves 728 for the film.
  return (
    <div className="relative" style={{ width: size.width - 32, height: size.filmHeight }}>
      <video
        muted
        playsInline
        loop={!calm}
        autoPlay={!calm}
        controls={calm}
        {...video}
        poster={idea.still ?? video.poster}
        onLoadedMetadata={({ currentTarget: { videoHeight, videoWidth } }) =>
          videoHeight > 0 && setShape(videoWidth / videoHeight)
        }
        className="size-full rounded-panel bg-stage object-cover"
      />
      {(hasFailed || !idea.clip) && !idea.still && (
        <p role="status" className="absolute inset-0 grid place-items-center text-film">
          {idea.link ? 'This video plays on its own page.' : 'This clip can’t be played now.'}
        </p>
      )}
      {children}
    </div>
  );
}

/**
 * Stands outside the hook so that it stays the same function; a new one on each render would make
 * React subscribe again.
 */
const watchWindow = (changed: () => void) => {
  addEventListener('resize', changed);
  return () => removeEventListener('resize', changed);
};

function useWindowSize() {
  // Two numbers instead of one object: a snapshot must compare equal while nothing has changed,
  // and a fresh object never would.
  const width = useSyncExternalStore(watchWindow, () => innerWidth);
  const height = useSyncExternalStore(watchWindow, () => innerHeight);
  return { width, height };
}
