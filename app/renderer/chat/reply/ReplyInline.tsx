/*
 * Turns the inline tokens of a reply into React elements, calling itself for nested ones. Plain
 * words are searched for moments of the film, which become chips; links are sorted into project
 * files, moments, web addresses and bare text. The surrounding context can mark the text as
 * foreign: then it gets no file links and no time chips, since its paths and times do not belong
 * to this project.
 */
import type { Token, Tokens } from 'marked';
import { Fragment, use } from 'react';
import { USUAL_LENGTH } from '../../studio/buildState.ts';
import { usePlayer } from '../../studio/FilmContext.ts';
import { ForeignTextContext, useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { ReplyFileLink } from './ReplyFileLink.tsx';
import { ReplyTime } from './ReplyTime.tsx';
import { linkedFile, splitTimes, withoutEntities } from './replyTokens.ts';

/** `quoted`: what an agent sets in italics is words of the film, and a time in them is no moment of it. */
export function ReplyInline({ quoted = false, tokens }: { tokens: readonly Token[]; quoted?: boolean }) {
  return tokens.map((token, place) => <Segment key={place} token={token} quoted={quoted} />);
}

function Segment({ quoted, token }: { token: Token; quoted: boolean }) {
  const isForeign = use(ForeignTextContext);
  switch (token.type) {
    case 'strong':
      return (
        <strong className="font-title">
          <ReplyInline tokens={(token as Tokens.Strong).tokens} />
        </strong>
      );
    case 'em':
      return (
        <em>
          <ReplyInline quoted tokens={(token as Tokens.Em).tokens} />
        </em>
      );
    case 'del':
      return (
        <s>
          <ReplyInline tokens={(token as Tokens.Del).tokens} />
        </s>
      );
    case 'codespan':
      return (
        <code className="rounded-clip bg-sunk px-1 font-mono text-[0.92em]">{(token as Tokens.Codespan).text}</code>
      );
    case 'checkbox':
      return (token as Tokens.Checkbox).checked ? '✓ ' : '';
    case 'br':
      return <br />;
    case 'link':
    case 'image':
      // Foreign text keeps its pictures as words. Its links stay links only in a 'document', and
      // there only https ones can be pressed; the rest show their target as a title.
      if (isForeign) {
        const { href, text } = token as Tokens.Link | Tokens.Image;
        if (isForeign !== 'document' || token.type === 'image') return withoutEntities(text);
        return /^https:\/\//i.test(href.trim()) ? (
          <WebLink href={href.trim()} text={text} />
        ) : (
          <span title={href} className={linkLook}>
            {withoutEntities(text)}
          </span>
        );
      }
      return token.type === 'image' ? (
        <ReplyPicture image={token as Tokens.Image} />
      ) : (
        <ReplyLink link={token as Tokens.Link} />
      );
    default: {
      const { text, tokens } = token as Tokens.Text;
      // Some text tokens, such as those of list items, hold inline tokens of their own. Drawing
      // the text alone would lose the bold and the links in them.
      if (tokens) return <ReplyInline tokens={tokens} quoted={quoted} />;
      const words = withoutEntities(text ?? token.raw);
      return quoted || isForeign ? words : <TimedText text={words} />;
    }
  }
}

function TimedText({ text }: { text: string }) {
  // Before a film has a length its duration is 0, and the usual length stands in. The length is
  // the upper bound for a time: in a film of 60 s, "1:05" is 65 s and stays plain words.
  const filmSeconds = usePlayer(({ duration }) => duration || USUAL_LENGTH);
  return splitTimes(text, filmSeconds).map((part, place) =>
    'seconds' in part ? <ReplyTime key={place} seconds={part.seconds} /> : <Fragment key={place}>{part.text}</Fragment>,
  );
}

function ReplyLink({ link: { href, text, tokens } }: { link: Tokens.Link }) {
  const { project } = useChatPlace();
  // Files go first. An address with a scheme or a leading "#" gives no file here and falls through
  // to the checks below.
  const file = linkedFile(href, project.path);
  if (file) return <ReplyFileLink path={file} label={withoutEntities(text)} />;
  // "#t=12.5" gives a chip for 12.5 s after the link's words. The match is still a string, so
  // "#t=0" passes the test below too.
  const moment = /^#t=(\d+(?:\.\d+)?)$/.exec(href)?.[1];
  if (moment)
    return (
      <>
        {withoutEntities(text)} <ReplyTime seconds={Number(moment)} />
      </>
    );
  // The system's browser is handed safe addresses alone; others stand there to be copied.
  if (/^http:\/\//i.test(href)) return text === href ? href : `${withoutEntities(text)} (${href})`;
  // What is left, such as a path outside the project or a "mailto:", loses its link and keeps its
  // words.
  if (!/^https:\/\//i.test(href)) return <ReplyInline tokens={tokens} />;
  return <WebLink href={href} text={text} />;
}

const linkLook = 'underline decoration-line-control underline-offset-[2.5px]';

function WebLink({ href, text }: { href: string; text: string }) {
  return (
    <a
      data-reply-web-link
      href={href}
      title={href}
      target="_blank"
      rel="noopener noreferrer"
      className={`${linkLook} hover:decoration-current`}
    >
      {withoutEntities(text)}
    </a>
  );
}

/** Files of the project alone: an agent's picture from elsewhere would tell its server who reads it. */
function ReplyPicture({ image: { href, text } }: { image: Tokens.Image }) {
  // No image element is made here, so drawing the reply fetches nothing from the address.
  const file = linkedFile(href, useChatPlace().project.path);
  return file ? <ReplyFileLink path={file} label={withoutEntities(text) || file} /> : text || href;
}
