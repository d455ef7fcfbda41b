import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useEffect, useRef, useState, type ReactElement } from 'react';
import { usePageAddress } from '../../studio/frameToken.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { labelOf, type ChatFile } from '../../media/fileTypes.ts';
import { pageOpenListener } from './pageMessages.ts';
import { SaveAsSkill } from './SaveAsSkill.tsx';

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
      <div className="mt-3">
        <PageFrame file={file} whole />
      </div>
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

function PageFrame({ file, whole = false }: { file: ChatFile; whole?: boolean }) {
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
        className={`block w-full rounded-[8px] bg-film ${whole ? 'h-[70vh]' : 'max-h-[calc(var(--chat-column-h,100vh)*0.6)]'}`}
        style={whole ? undefined : { height }}
      />
      {ask && (
        <p data-page-open-ask className="flex gap-1.5 pt-1">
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
