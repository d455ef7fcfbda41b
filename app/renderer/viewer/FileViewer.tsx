/*
 * Shows one file of a set over the whole window, with steps to its neighbours, a strip of the set
 * and things to do with the file. FileViewer opens only while the viewer store holds a set of this
 * film's project. OpenViewer reads the set and the place in it from that store, joins them with
 * the file's facts, and shows a kept still in PictureView and other files in FileView. A step goes
 * through showInViewer and comes back as a new place. Its own ways to close go through useClosing,
 * which fades the layer before it calls closeViewer.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import { useMediaMenu } from '../chat/files/MediaMenu.tsx';
import { putIntoChat } from '../chat/files/putIntoChat.ts';
import { stillAddress } from '../composer/comments/pointedStill.ts';
import { focusComposer } from '../composer/draft/inlineComposer.ts';
import { fileName, isPage } from '../media/fileWords.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useFileAddress } from '../studio/frameToken.ts';
import { useFileFacts } from './useFileFacts.ts';
import { DragOut } from './DragOut.tsx';
import { ViewerFrame } from './ViewerFrame.tsx';
import { ViewerStrip } from './ViewerStrip.tsx';
import { useViewerKeys } from './viewerKeys.ts';
import { closeViewer, showInViewer, useViewer } from './viewerStore.ts';
import { FileView } from './views/FileView.tsx';
import { PictureView } from './views/PictureView.tsx';

/** Any file of the project over the whole window, one of a set at a time. */
export function FileViewer() {
  const { path } = useFilm();
  const isOpen = useViewer(({ shown }) => shown?.project === path);
  // The effect returns closeViewer as its cleanup: the store outlives this component, so the
  // viewer is closed there when the component goes.
  useEffect(() => closeViewer, []);
  return isOpen && <OpenViewer />;
}

function OpenViewer() {
  const { id, path: project } = useFilm();
  // FileViewer renders this only while `shown` is there. The selector reads no field of it, so it
  // does not throw in the moment when `shown` is already null and this component has yet to go.
  const { files, at } = useViewer(({ shown }) => shown!);
  // Needs `at` to be a place within `files`; an empty set would fail here.
  const { inCode, label, marks, path } = files[at]!;
  const facts = useFileFacts(project);
  // Undefined until the facts arrive, and also for a path that is not among them. The checks of
  // `file?.missing` below let both pass, so only a file known to be missing loses its actions.
  const file = facts?.get(path);
  // An empty label counts as none and gives way to the file name.
  const name = label || fileName(path);
  const own = useFileAddress(id)(path);
  /** A picture that was kept of the film: it is none of the project's media. */
  const still = stillAddress(id, path);
  const address = still ?? own;
  const layer = useRef<HTMLDivElement>(null);
  const close = useClosing(layer);
  // The first button would take the space bar, which plays.
  useEffect(() => layer.current!.focus({ preventScroll: true }), []);
  // Runs after each step. Focus on a control of the layer that still works is left where it is, so
  // Next can be pressed again and again; at the last file it is disabled, and the layer takes
  // over.
  useEffect(() => {
    // What had the focus may have gone with the file before, or be of no use now.
    if (
      document.activeElement?.matches(':disabled, [data-disabled]') ||
      !layer.current!.contains(document.activeElement)
    )
      layer.current!.focus({ preventScroll: true });
  }, [at]);
  // On the first file `at - 1` is -1. The step buttons are disabled at the ends, while the keys
  // get the same two functions with no check here.
  const [earlier, later] = [() => showInViewer(at - 1), () => showInViewer(at + 1)];
  useViewerKeys({ ArrowLeft: earlier, ArrowRight: later });

  function useInChat() {
    close();
    putIntoChat(project, [{ path, name: fileName(path), kind: kindOf(path) }]);
    // The fade of useClosing takes 100 ms, so after 150 ms the viewer has normally gone and the
    // composer can have the focus.
    setTimeout(focusComposer, 150);
  }
  const menu = useMediaMenu({ path, onLeave: close });
  // FileView fills this through `onEntries`: it can thus add entries to a menu that is rendered up
  // here, outside of it.
  const [textEntries, setTextEntries] = useState<ReactNode>(null);
  // What is falsy drops out, so that no dot stands without its words; a missing file shows no
  // size.
  const about = [
    clockDuration(file?.durationSeconds ?? undefined),
    file && !file.missing && fileSize(file.sizeBytes),
    file?.description,
  ].filter(Boolean);

  // One element for two places: the header, which hides it while the viewer holds an aside, and
  // FileView, which gets it as a prop.
  const action = !still && !file?.missing && (
    <Button kind="solid" onClick={useInChat}>
      Add to chat
    </Button>
  );

  // The views and the menu are keyed by path, so that a step mounts them anew and no state of one
  // file is carried to the next.
  return (
    <ViewerFrame
      layer={layer}
      name={name}
      onClose={close}
      about={
        <p className="figures min-w-0 truncate text-ink-2">
          {files.length > 1 && <span data-viewer-count>{`${at + 1} of ${files.length}`}</span>}
          {files.length > 1 && about.length > 0 && ' · '}
          {about.join(' · ')}
        </p>
      }
      actions={
        <>
          {!still && !file?.missing && <DragOut path={path} layer={layer} />}
          {/* Beside a recording it stands below the words. */}
          <span className="group-has-[aside]/viewer:hidden">{action}</span>
          {address && !file?.missing && !isPage(path) && (
            <IconButton
              label={`Download ${name}`}
              onClick={() => Object.assign(document.createElement('a'), { href: address, download: name }).click()}
            >
              <Icon name="download" />
            </IconButton>
          )}
          {!still && (
            <DropdownMenu
              key={path}
              {...menu}
              align="end"
              trigger={
                <IconButton label="More actions">
                  <Icon name="more" />
                </IconButton>
              }
            >
              {textEntries}
              {menu.children}
            </DropdownMenu>
          )}
        </>
      }
    >
      {/* The way on lies at the edge of the picture, beside which the words may stand. */}
      <main className="relative flex min-h-0 flex-1 px-2.5 has-[aside]:[--viewer-next:372px] max-[1240px]:has-[aside]:[--viewer-next:324px]">
        {still && <PictureView key={path} address={still} name={name} marks={marks} />}
        {!still && facts && (
          <FileView
            key={path}
            {...{ path, name, file, address, inCode, action }}
            onClose={close}
            onEntries={setTextEntries}
          />
        )}
        {files.length > 1 && (
          <>
            <Step side="left" label="Previous" shortcut="←" disabled={at === 0} onClick={earlier} />
            <Step side="right" label="Next" shortcut="→" disabled={at === files.length - 1} onClick={later} />
          </>
        )}
      </main>
      {files.length > 1 ? <ViewerStrip files={files} at={at} facts={facts} /> : <div className="h-2.5 flex-none" />}
    </ViewerFrame>
  );
}

interface StepProps {
  side: 'left' | 'right';
  label: string;
  shortcut: string;
  disabled: boolean;
  onClick: () => void;
}

/**
 * `side` is the edge that the button stands on; IconButton gets the opposite one, so the left
 * button passes 'right', towards the picture.
 */
function Step({ side, ...button }: StepProps) {
  return (
    <IconButton
      {...button}
      size="home"
      side={side === 'left' ? 'right' : 'left'}
      className={`absolute! top-1/2 z-2 -translate-y-1/2 rounded-full bg-scrim-film! text-film! hover:text-film! data-disabled:opacity-40 ${side === 'left' ? 'left-6' : 'right-(--viewer-next,24px)'}`}
    >
      <Icon name={side === 'left' ? 'chevronLeft' : 'chevronRight'} />
    </IconButton>
  );
}

/** Comes out of what was pressed, and goes in a short fade; a second wish to close changes nothing. */
function useClosing(layer: React.RefObject<HTMLDivElement | null>) {
  const calm = useReducedMotion();
  // A ref changes at once, without a render, so a second call in the same moment already sees it.
  const isClosing = useRef(false);
  // A layout effect runs before the paint, so the layer is not seen at full size first. It also
  // comes before the effect in which OpenViewer focuses the layer, which would hide what was
  // pressed.
  useLayoutEffect(() => {
    if (calm) return;
    const pressed = document.activeElement?.getBoundingClientRect();
    // A button at 100, 40 that is 60 wide and 20 high gives "130px 50px". Window coordinates fit,
    // because the layer fills the window. Without a width the layer grows from its centre.
    const from = pressed?.width ? `${pressed.x + pressed.width / 2}px ${pressed.y + pressed.height / 2}px` : 'center';
    const grown = { transformOrigin: from, scale: 1 };
    layer.current!.animate([{ ...grown, opacity: 0, scale: 0.97 }, grown], { duration: 200, easing: 'ease-out' });
    // Only as it opens.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, []);
  return () => {
    if (isClosing.current) return;
    isClosing.current = true;
    if (calm) return closeViewer();
    // The forward fill keeps the layer invisible between the end of the fade and its removal;
    // without it the viewer could flash up once more.
    const fade = layer.current!.animate({ opacity: [1, 0] }, { duration: 100, easing: 'ease-in', fill: 'forwards' });
    fade.onfinish = closeViewer;
  };
}
