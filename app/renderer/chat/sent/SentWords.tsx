/*
 * Turns the text of a request back into readable words with pills. Abilities are split off first
 * and shown in a row of their own; the rest is cut into tokens and plain text, in which file
 * mentions are rewritten as tokens too. From there a single path draws every pill, and SentPill
 * decides what a press or a resting pointer shows. Long text is folded, with a button that appears
 * only once the fold has been measured to hide something.
 */
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { HoverCard } from '@vantora/kit/popups/HoverCard.tsx';
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { Fragment, useLayoutEffect, useRef, useState } from 'react';
import { ideaOf } from '../../composer/prompt/pillFace.ts';
import { openClip } from '../../composer/prompt/PillViewer.tsx';
import { PromptText, PromptWords } from '../../composer/prompt/PromptText.tsx';
import { readPillToken, tokenPattern, writePillToken } from '../../composer/references/promptReference.ts';
import { splitAbilities } from '../../composer/references/wordsAndTools.ts';
import { posterAddress } from '../../frame/project/ProjectPicture.tsx';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { canView } from '../../media/fileTypes.ts';
import { showFile } from '../../composer/showFile.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { splitFileMentions } from './sentParts.ts';

/** The person's words as they sent them; long ones fold. `files`: those that "@" and a name may mean. */
export function SentWords({ files = [], text }: { text: string; files?: readonly Attachment[] | undefined }) {
  const paragraph = useRef<HTMLParagraphElement>(null);
  const [open, setOpen] = useState(false);
  // Measured only while folded, and kept while open.
  const [isCut, setCut] = useState(false);
  const { tokens, words } = splitAbilities(text);

  // Skipped while open: unfolded text has nothing cut off, so measuring it would lose the answer.
  // The button stays then because `open` is true. The observer also catches a change of width,
  // which can push the text past the fold or back within it.
  useLayoutEffect(() => {
    const element = paragraph.current;
    if (open || !element) return;
    // Its first call comes before the page is drawn, with the layout that all cards share.
    const observer = new ResizeObserver(() => setCut(element.scrollHeight > element.clientHeight + 1));
    observer.observe(element);
    return () => observer.disconnect();
  }, [open, text]);

  // Called only with names that splitFileMentions found among these files, so the search succeeds.
  // If two files share a name, the first is taken.
  const tokenOf = (name: string) => {
    const { path } = files.find((file) => file.name === name)!;
    return writePillToken({ t: 'file', path, name, kind: kindOf(path) });
  };
  const names = files.map(({ name = '' }) => name);
  // The split keeps the tokens it cuts at, which puts them at odd places: "see", a token and "now"
  // stand at 0, 1 and 2. Tokens pass through untouched, since searching them for mentions could
  // break them apart; only the even pieces are searched.
  const pieces = words
    .split(tokenPattern)
    .flatMap((piece, place) =>
      place % 2 ? piece : splitFileMentions(piece, names).map((one) => ('file' in one ? tokenOf(one.file) : one.words)),
    );
  return (
    <div data-sent-words>
      {words.trim() && (
        <p
          ref={paragraph}
          data-sent-pills
          className={`break-words whitespace-pre-wrap select-text ${open ? '' : 'line-clamp-8'}`}
        >
          {pieces.map((piece, place) => (
            <Fragment key={place}>
              {readPillToken(piece) ? <SentPill token={piece} /> : <PromptText text={piece} />}
            </Fragment>
          ))}
        </p>
      )}
      {(isCut || open) && (
        <button
          type="button"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
          className="mt-0.5 rounded-clip text-tool text-ink-3 hover:text-ink"
        >
          {open ? 'Show less' : 'Show more'}
        </button>
      )}
      {tokens.length > 0 && (
        <p data-sent-stack className="flex flex-wrap gap-1 not-first:mt-1">
          <PromptWords moments text={tokens.join('')} />
        </p>
      )}
    </div>
  );
}

/** A press shows what it names; a film shows itself under a resting pointer. */
function SentPill({ token }: { token: string }) {
  const { project } = useChatPlace();
  const [peekAt, setPeekAt] = useState<Element | null>(null);
  // The parent draws this pill only for text that reads as a token, so there is a reference.
  const reference = readPillToken(token)!;
  const pill = <PromptWords moments text={token} />;
  // A project that is not among the recent ones has no poster or length to show and goes on to the
  // plain cases below.
  const film = reference.t === 'project' && recentProjects().find(({ path }) => path === reference.path);
  if (film) {
    // The element under the pointer is both the card's anchor and the sign that the card is open.
    // Focus does the same as the pointer, so the card can be reached by keyboard.
    const peek = ({ currentTarget }: { currentTarget: Element }) => setPeekAt(currentTarget);
    const hide = () => setPeekAt(null);
    return (
      <span
        tabIndex={0}
        className="rounded-[5px]"
        onPointerEnter={peek}
        onFocus={peek}
        onPointerLeave={hide}
        onBlur={hide}
      >
        {pill}
        {peekAt && (
          <HoverCard anchor={peekAt} side="top">
            <PictureTile src={posterAddress(film)} className="aspect-video" />
            <p className="flex justify-between gap-2 px-1 pt-1.5">
              <b className="truncate font-strong">{film.name}</b>
              <span className="figures text-ink-3">{clockDuration(film.durationSeconds)}</span>
            </p>
          </HoverCard>
        )}
      </span>
    );
  }
  const idea = ideaOf(reference);
  // A file that cannot be viewed counts as none. With no idea either, the bare pill is returned,
  // so nothing looks pressable without an effect. If both exist, the press shows the file.
  const file = reference.t === 'file' && canView(reference.path) && { path: reference.path, label: reference.name };
  if (!idea && !file) return pill;
  return (
    <button
      type="button"
      // It is measured by the whole name, not by the pill that cuts it off.
      className="max-w-[min(13em,100%)] rounded-[5px] align-baseline"
      onClick={() => (file ? void showFile(project.path, file) : openClip(idea!))}
    >
      {pill}
    </button>
  );
}
