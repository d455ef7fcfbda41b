/*
 * Shows sample film frames drawn in a kit's colours, fonts, logo and pictures. SampleScreens puts
 * the look into CSS variables on its section, and the frames read their colours and fonts from
 * there, so a change of kit or background reaches them all at once. Which picture goes where is
 * decided there too: with none, the title takes the brand's main colour and the card the plain
 * ground. Text sizes inside a frame are in units of its own width, so large and small frames keep
 * their proportions.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useState, type ReactNode } from 'react';
import { useResolvedChrome } from '../../frame/appearance/appearanceStore.ts';
import { useKitMedia } from '../kitMedia.ts';
import { loadedPictureFacts, plateFor, type PictureFacts } from '../marks/pictureFacts.ts';
import { lookVariables, type KitLook, type PreviewMode } from './kitLook.ts';
import { useRankedFootage } from './rankFootage.ts';

const modes: { mode: PreviewMode; label: string }[] = [
  { mode: 'paper', label: 'Light' },
  { mode: 'night', label: 'Dark' },
];

/** What a film looks like in the brand. Each change to the kit shows here. */
export function SampleScreens({ look }: { look: KitLook }) {
  const chrome = useResolvedChrome();
  const [chosen, setChosen] = useState<PreviewMode>();
  // Follows the app's own appearance until a button is pressed, and then stays with what was
  // pressed.
  const mode = chosen ?? chrome;
  // Empty while there is no ranking, so the frames can start without pictures and take them later.
  // The title gets the first picture and the name frame the second, or the first again when there
  // is just one.
  const footage = useRankedFootage(look.footage) ?? [];
  return (
    <section aria-labelledby="sample-screens" data-sample-screens style={lookVariables(look, mode)}>
      <header className="mb-1.5 flex min-h-control items-center">
        <h2 id="sample-screens" className="mr-auto text-body font-strong">
          Sample screens
        </h2>
        <div role="group" aria-label="Preview background" className="flex gap-0.5">
          {modes.map(({ label, mode: own }) => (
            <Button
              key={own}
              size="tool"
              aria-pressed={mode === own}
              className={mode === own ? 'bg-chosen' : 'text-ink-2'}
              onClick={() => setChosen(own)}
            >
              {label}
            </Button>
          ))}
        </div>
      </header>
      <TitleFrame look={look} footage={footage[0]} />
      <div className="mt-3 grid grid-cols-3 gap-3 narrow:mt-1.5 narrow:gap-1.5">
        <CardFrame isPlain={footage.length === 0} />
        <NameFrame look={look} footage={footage[1] ?? footage[0]} />
        <EndFrame look={look} mode={mode} />
      </div>
    </section>
  );
}

interface BrandFrameProps {
  label: string;
  /** Its ground and its ink, where those are not the preview's own. */
  colors?: string | undefined;
  children: ReactNode;
}

/**
 * An undefined colors falls back to the preview's own ground and ink, which is what CardFrame and
 * NameFrame rely on when they pass undefined.
 */
function BrandFrame({ children, colors = 'bg-(--preview-bg) text-(--preview-ink)', label }: BrandFrameProps) {
  return (
    <figure
      data-brand-frame={label}
      className={classNames(
        '@container relative aspect-video overflow-hidden rounded-[8px] inset-ring inset-ring-line',
        colors,
      )}
    >
      {children}
      <figcaption className="absolute @max-[180px]:hidden top-1.5 right-1.5 rounded-clip bg-(--preview-ink) px-1.5 text-micro text-(--preview-bg)">
        {label}
      </figcaption>
    </figure>
  );
}

/**
 * Written out as whole class names, because Tailwind finds classes by scanning the source text and
 * misses ones put together at run time.
 */
const main = 'bg-(--kit-main) text-(--kit-on-main)';
const headline = { fontFamily: 'var(--kit-headline)' };
const body = { fontFamily: 'var(--kit-body)' };

interface FrameProps {
  look: KitLook;
  footage?: { path: string; busy: boolean } | undefined;
}

/** Calm pictures bear words as they are; a busy one is put into shade. */
function Footage({ footage }: Pick<FrameProps, 'footage'>) {
  const address = useKitMedia(footage?.path);
  if (!address) return null;
  return (
    <>
      <img src={address} alt="" draggable={false} className="absolute size-full object-cover" />
      <span className={classNames('absolute inset-0', footage!.busy ? 'bg-black/55' : 'bg-black/30')} />
    </>
  );
}

function TitleFrame({ footage, look }: FrameProps) {
  const isOnPicture = footage !== undefined;
  return (
    <BrandFrame label="Title" colors={isOnPicture ? 'bg-(--preview-bg) text-white' : main}>
      <Footage footage={footage} />
      <div className="absolute inset-x-[8cqw] bottom-[9cqw]">
        <p className="line-clamp-2 text-[8.4cqw] leading-[1.05] font-semibold tracking-[-0.02em]" style={headline}>
          {look.name}
        </p>
        <p className="mt-[1.6cqw] truncate text-[2.8cqw]" style={body}>
          A first look at what is new
        </p>
      </div>
    </BrandFrame>
  );
}

/** Beside a title on the brand's own colour it stands on the ground. */
function CardFrame({ isPlain }: { isPlain: boolean }) {
  // Takes the opposite ground to the title: with pictures the title stands on one, so the card
  // carries the main colour.
  return (
    <BrandFrame label="Card" colors={isPlain ? undefined : main}>
      <p className="absolute top-[12cqw] left-[9cqw] text-[10cqw] leading-none font-semibold" style={headline}>
        Three steps
      </p>
      <p className="absolute bottom-[10cqw] left-[9cqw] flex gap-[4cqw] text-[6.5cqw] leading-none" style={body}>
        {['See', 'Try', 'Keep'].map((step) => (
          <span key={step}>{step}</span>
        ))}
      </p>
      <i className="absolute right-0 bottom-0 h-[3cqw] w-full bg-(--kit-second)" />
    </BrandFrame>
  );
}

function NameFrame({ footage, look }: FrameProps) {
  return (
    <BrandFrame label="Name" colors={footage ? undefined : 'bg-(--kit-second)'}>
      <Footage footage={footage} />
      <div className="absolute bottom-[9cqw] left-[8cqw] max-w-[80%] bg-(--preview-bg) px-[4cqw] py-[2.6cqw]">
        <p className="truncate text-[8cqw] leading-[1.15] font-semibold text-(--preview-ink)" style={headline}>
          Ingrid Holt
        </p>
        <p className="truncate text-[5cqw] leading-[1.3] text-(--preview-ink)" style={body}>
          {look.name}
        </p>
      </div>
    </BrandFrame>
  );
}

function EndFrame({ look, mode }: Pick<FrameProps, 'look'> & { mode: PreviewMode }) {
  // The logo's key makes a changed one start afresh; otherwise the state of the old, such as
  // 'failed', would stay with the new.
  return (
    <BrandFrame label="End">
      <div className="absolute inset-[8cqw] flex flex-col items-center justify-center gap-[4cqw]">
        <SampleLogo key={look.logo} src={look.logo} name={look.name} surface={mode === 'paper' ? 240 : 30} />
        <p className="max-w-full truncate text-[5cqw] leading-[1.3]" style={body}>
          {look.site}
        </p>
      </div>
    </BrandFrame>
  );
}

/** On the ground that it was drawn for; the name stands in for one that cannot be had. */
function SampleLogo({ name, src, surface }: { src: string | null; name: string; surface: number }) {
  // There are two ways of having no address: null ends in the name being shown, while undefined
  // draws nothing, so the name doesn't flash up ahead of the logo.
  const address = useKitMedia(src ?? undefined);
  const [state, setState] = useState<PictureFacts | 'failed'>();
  if (!src || address === null || state === 'failed')
    return (
      <p className="line-clamp-2 text-center text-[11cqw] leading-[1.05] font-bold" style={headline}>
        {name}
      </p>
    );
  if (!address) return null;
  // Kept in the page but invisible until it has loaded, since the plate's colour is worked out
  // from the loaded image. crossOrigin is needed for the pixels of a picture from another origin
  // to be readable in a canvas.
  return (
    <img
      src={address}
      alt={name}
      crossOrigin="anonymous"
      draggable={false}
      className={classNames(
        'max-h-[24cqw] max-w-[76%] rounded-[1.5cqw] object-contain p-[2cqw]',
        !state && 'invisible',
      )}
      style={{ backgroundColor: state && plateFor(state, surface) }}
      onLoad={({ currentTarget }) => setState(loadedPictureFacts(currentTarget))}
      onError={() => setState('failed')}
    />
  );
}
