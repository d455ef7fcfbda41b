import { Popover as BasePopover } from '@base-ui/react/popover';
import { useRef, type ComponentProps, type ReactNode } from 'react';
import { IconButton } from '../controls/IconButton.tsx';
import { Icon } from '../icons/Icon.tsx';
import { Popover } from '../popups/Popover.tsx';

interface SharePanelProps extends Omit<ComponentProps<typeof Popover>, 'className' | 'title'> {
  /** What or whom it is about: a `SharePicture`, a person's face, a `ShareSign`. */
  picture?: ReactNode;
  title: ReactNode;
  /** One quiet line below the title. */
  detail?: ReactNode;
  /** Small buttons before the one that closes. */
  tools?: ReactNode;
}

/**
 * What opens from the buttons that say how a project is shared and synced: one frame for all that they show. The focus
 * begins at what is marked `data-share-first`.
 */
export function SharePanel({ picture, title, detail, tools, children, ...popover }: SharePanelProps) {
  const body = useRef<HTMLDivElement>(null);
  return (
    <Popover
      align="end"
      initialFocus={() =>
        body.current?.querySelector<HTMLElement>('[data-share-first]:not(:disabled)') ??
        body.current?.closest<HTMLElement>('[role="dialog"]')
      }
      {...popover}
      className="no-drag w-[372px] max-w-[calc(100vw-16px)] px-3.5 pt-3.5 pb-2.5"
    >
      <header className="mb-3.5 flex items-center gap-2.5">
        {picture}
        <div className="min-w-0 flex-1">
          <BasePopover.Title className="cut-wide truncate text-body leading-[19px] font-title tracking-[-0.01em]">
            {title}
          </BasePopover.Title>
          {detail && <p className="truncate text-ink-3">{detail}</p>}
        </div>
        <span className="-mt-[3px] -mr-1 flex flex-none self-start">
          {tools}
          <BasePopover.Close
            render={
              <IconButton label="Close" hint={false} size="tool">
                <Icon name="close" size={15} />
              </IconButton>
            }
          />
        </span>
      </header>
      <div ref={body} className="text-read">
        {children}
      </div>
    </Popover>
  );
}

export function SharePicture({ src }: { src: string | undefined }) {
  const look = 'h-[34px] w-14 flex-none rounded-[5px] bg-sunk object-cover';
  return src ? <img alt="" src={src} draggable={false} className={look} /> : <span className={look} />;
}

const signs = {
  plain: 'bg-press text-ink-2',
  waiting: 'bg-waiting-soft text-waiting',
  failed: 'bg-failed-soft text-failed',
};

/** In the picture's place, where the panel tells of a state. */
export function ShareSign({ tone = 'plain', children }: { tone?: keyof typeof signs; children: ReactNode }) {
  return (
    <span aria-hidden className={`grid size-[34px] flex-none place-items-center rounded-full ${signs[tone]}`}>
      {children}
    </span>
  );
}
