import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useEffect, useRef, useState, type ReactElement } from 'react';
import { usePageAddress } from '../../studio/frameToken.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { labelOf, type ChatFile } from '../../media/fileTypes.ts';
import { useFullscreen } from '../../player/controls/useFullscreen.ts';
import { PageBar } from './PageBar.tsx';
import { pageOpenListener } from './pageMessages.ts';
import { SaveAsSkill } from './SaveAsSkill.tsx';
import { PAGE_WIDTH, usePageZoom, type PageZoom } from './usePageZoom.ts';

/** A page can make a button appear under a pointer that is about to press; so soon a press is not meant for it. */
const guardMs = 600;
/** A page that comes back into the list has its height at once. */
const heights = new Map<string, number>();

/** A page that an agent has made, live in the conversation. */
export function PageCard({ file }: { file: ChatFile }) {
  const name = labelOf(file);
  return (
    <figure data-reply-page={file.path} className="flex flex-col gap-0.5">
      <PageFrame file={file} />
      <figcaption className="flex flex-wrap items-center gap-x-1 text-tool text-ink-2">
        <span className="min-w-0 flex-1 truncate">{name}</span>
        <PageDialog
          file={file}
          trigger={
            <IconButton size="tool" label={`Show ${name} larger`}>
              <Icon name="fullscreen" size={14} />
            </IconButton>
          }
        />
        <SaveAsSkill path={file.path} />
      </figcaption>
    </figure>
  );
}

/** The same by name, where pages do not run in the conversation itself. */
export function PageTile({ file }: { file: ChatFile }) {
  return (
    <PageDialog
      file={file}
      trigger={
        <button
          type="button"
          data-page-tile={file.path}
          className="flex h-10 w-full items-center gap-2 rounded-[8px] bg-sunk px-2.5 text-left text-tool transition-colors hover:bg-press"
        >
          <Icon name="globe" className="flex-none text-ink-2" />
          <span className="min-w-0 flex-1 truncate font-strong">{labelOf(file)}</span>
          <span className="text-ink-3">Page</span>
        </button>
      }
    />
  );
}

interface PageDialogProps {
  file: ChatFile;
  /** Without one it is open from the start. */
  trigger?: ReactElement;
  onClose?: () => void;
}

export function PageDialog({ file, onClose, trigger }: PageDialogProps) {
  const [open, setOpen] = useState(!trigger);
  const close = useRef<HTMLButtonElement>(null);
  return (
    <Dialog
      open={open}
      onOpenChange={setOpen}
      onOpenChangeComplete={(isOpen) => isOpen || onClose?.()}
      trigger={trigger}
      title={labelOf(file)}
      // Keys that are pressed in the page never come out of it, Escape among them.
      initialFocus={close}
      className="relative w-[960px]"
    >
      <LargePage file={file} />
      <IconButton
        ref={close}
        label="Close"
        hint={false}
        className="absolute top-4 right-4"
        onClick={() => setOpen(false)}
      >
        <Icon name="close" />
      </IconButton>
    </Dialog>
  );
}

/** Laid out for a window of usual width, and drawn as large as there is room. */
export function LargePage({ file, className = 'h-[74vh]' }: { file: ChatFile; className?: string }) {
  const screen = useRef<HTMLDivElement>(null);
  const [full, toggleFull] = useFullscreen(screen);
  const zoom = usePageZoom();
  return (
    <div ref={screen} className={`flex flex-col bg-raised [:fullscreen]:px-3 [:fullscreen]:pb-3 ${className}`}>
      <PageBar path={file.path} zoom={zoom} full={full} onFullScreen={toggleFull} />
      <div ref={zoom.box} className="min-h-0 flex-1 overflow-x-auto overflow-y-hidden rounded-[8px] bg-film">
        <div className="relative h-full" style={{ width: Math.max(PAGE_WIDTH * zoom.scale, 1) }}>
          <PageFrame file={file} zoom={zoom} />
        </div>
      </div>
    </div>
  );
}

/** Without `zoom` it is as wide as its place and as high as it wants. */
function PageFrame({ file, zoom }: { file: ChatFile; zoom?: PageZoom }) {
  const whole = zoom !== undefined;
  const { project } = useChatPlace();
  const src = usePageAddress(project.id, file.path);
  const key = `${project.id}/${file.path}`;
  const frame = useRef<HTMLIFrameElement>(null);
  const [height, setHeight] = useState(heights.get(key) ?? 200);
  const [ask, setAsk] = useState<URL>();
  const movedAt = useRef(0);

  useEffect(
    () =>
      pageOpenListener(frame.current!, {
        onOpenAsk: (address) => setAsk((held) => held ?? address),
        onHeight(pixels) {
          if (whole) return;
          heights.set(key, pixels);
          setHeight(pixels);
        },
      }),
    [key, whole],
  );
  useEffect(() => void (movedAt.current = performance.now()), [ask, height]);

  function open() {
    if (performance.now() - movedAt.current < guardMs) return;
    window.open(ask, '_blank', 'noopener,noreferrer');
    setAsk(undefined);
  }

  return (
    <>
      {/* No origin of its own, so it reaches neither the app nor what other pages have stored. */}
      <iframe
        ref={frame}
        title={labelOf(file)}
        sandbox="allow-scripts"
        referrerPolicy="no-referrer"
        loading="lazy"
        src={src && file.version ? `${src}?v=${file.version}` : src}
        className={`block rounded-[8px] bg-film ${whole ? 'origin-top-left' : 'max-h-[calc(var(--chat-column-h,100vh)*0.6)] w-full'}`}
        style={whole ? { width: PAGE_WIDTH, height: zoom.height, scale: String(zoom.scale) } : { height }}
      />
      {ask && (
        <p
          data-page-open-ask
          className={`flex gap-1.5 ${whole ? 'absolute bottom-2 left-2 rounded-pill bg-raised p-1 shadow-pop' : 'pt-1'}`}
        >
          <Button kind="line" size="tool" title={ask.href} className="min-w-0 shrink" onClick={open}>
            <span className="truncate">Open {ask.host}</span>
          </Button>
          <Button size="tool" onClick={() => setAsk(undefined)}>
            Not now
          </Button>
        </p>
      )}
    </>
  );
}
