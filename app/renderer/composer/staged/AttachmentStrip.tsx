/*
 * Shows the files and projects that a prompt refers to as a row of numbered tiles. The words are
 * the only source: the strip finds the references in them, and a removal hands changed words to
 * onChange instead of keeping a list here. Each tile draws a Thumbnail, with a larger Preview in
 * its tooltip, and both take the address of a held copy before that of the file's path.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { heldPicture } from '../draft/fileCopies.ts';
import { pillKeyOf, referencesIn, replaceTokens, type PromptReference } from '../references/promptReference.ts';

interface AttachmentStripProps {
  /** The prompt, with the tokens of its files. */
  words: string;
  onChange: (words: string) => void;
  fileAddress: (path: ProjectPath) => string | undefined;
  size: 'chat' | 'home';
}

/**
 * Hides the browser's own File type in this module: here it is a reference in the words, not a
 * file's contents.
 */
type File = Extract<PromptReference, { t: 'file' | 'project' }>;

const icons: Record<MediaKind, IconName> = {
  video: 'film',
  audio: 'music',
  image: 'image',
  font: 'font',
  other: 'file',
};
const tile = { chat: 'size-12', home: 'size-16' };

/** The files of a prompt as pictures, numbered like their pills among the words. */
export function AttachmentStrip({ words, onChange, fileAddress, size }: AttachmentStripProps) {
  const references = referencesIn(words);
  // The number is the place among all references, not among the files. With a slot first and a
  // photo second, the photo is number 2, and the filter must therefore come after the counting.
  const files = references.flatMap((reference, place) =>
    reference.t === 'file' || reference.t === 'project' ? [{ reference, number: place + 1 }] : [],
  );
  if (files.length === 0) return null;
  // An empty string takes the token out and undefined keeps it. Spaces left at the start of the
  // words go too, as when the first token is removed.
  const remove = (key: string) =>
    onChange(replaceTokens(words, (reference) => (pillKeyOf(reference) === key ? '' : undefined)).replace(/^ +/, ''));
  return (
    <ul
      data-attachment-strip
      aria-label="Files in this prompt"
      className="flex max-h-[116px] min-w-0 flex-1 flex-wrap gap-1.5 overflow-y-auto py-1 [scrollbar-width:thin]"
    >
      {files.map(({ number, reference }) => {
        // One key serves the list, the tile's data attribute and the removal, so the tile pressed
        // is the token that goes.
        const key = pillKeyOf(reference);
        return (
          <Tooltip key={key} label={<Preview file={reference} fileAddress={fileAddress} />}>
            <li
              data-tile={key}
              aria-label={`File ${number}: ${reference.name}`}
              className={`group relative grid flex-none place-items-center overflow-hidden rounded-[8px] bg-sunk text-ink-2 ${tile[size]}`}
            >
              <Thumbnail file={reference} fileAddress={fileAddress} />
              <b className="figures absolute top-[3px] left-[3px] grid h-4 min-w-4 place-items-center rounded-[5px] bg-scrim-film px-1 text-[10px] text-film">
                {number}
              </b>
              <button
                type="button"
                aria-label={`Remove ${reference.name}`}
                onClick={() => remove(key)}
                className="absolute top-[3px] right-[3px] grid size-4 place-items-center rounded-[5px] bg-scrim-film text-film opacity-0 transition-opacity group-hover:opacity-100 focus-visible:opacity-100"
              >
                <Icon name="close" size={11} />
              </button>
            </li>
          </Tooltip>
        );
      })}
    </ul>
  );
}

function Preview({ file, fileAddress }: { file: File; fileAddress: AttachmentStripProps['fileAddress'] }) {
  // A project gives false here, so its tooltip has the name alone. So does a file whose address is
  // not known.
  const src = file.t === 'file' && (file.copy ? heldPicture(file.copy) : fileAddress(file.path));
  const look = 'my-1 block max-h-40 w-56 rounded-clip object-contain';
  return (
    <span className="block py-0.5">
      {src && file.kind === 'image' && <img alt="" src={src} className={look} />}
      {src && file.kind === 'video' && <video muted autoPlay loop src={src} className={look} />}
      <span className="block">{file.name}</span>
    </span>
  );
}

function Thumbnail({ file, fileAddress }: { file: File; fileAddress: AttachmentStripProps['fileAddress'] }) {
  if (file.t === 'project') return <Icon name="project" size={18} />;
  const src = file.copy ? heldPicture(file.copy) : fileAddress(file.path);
  if (file.kind === 'image' && src) return <img alt="" src={src} className="size-full object-cover" />;
  if (file.kind === 'video' && src) {
    // The fragment asks for the frame at half a second, with no playback, so that a still stands
    // in the tile.
    return <video muted preload="metadata" src={`${src}#t=0.5`} className="size-full object-cover" />;
  }
  // Reached by sounds, fonts and other files, and by pictures and videos without an address.
  return <Icon name={icons[file.kind]} size={18} />;
}
