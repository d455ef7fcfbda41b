/*
 * Draws a whole reply while it is still growing. A reader kept by the component splits the text
 * into blocks, and each block is drawn by its type; words go on to the inline renderer, while
 * quotes and lists send their inner blocks back through the same block component. Two savings work
 * together: the reader keeps the tokens of finished blocks, and the memo skips a block whose
 * source text is unchanged.
 */
import type { Token, Tokens } from 'marked';
import { memo, use, useState } from 'react';
import { ForeignTextContext, useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { ReplyFiles } from './ReplyFiles.tsx';
import { ReplyInline } from './ReplyInline.tsx';
import { createBlockReader, filesOfBlock } from './replyTokens.ts';

/** What an agent says, in its light Markdown. Elements are made from it, never markup: nothing in it can run. */
export const ReplyText = memo(function ReplyText({ text }: { text: string }) {
  // React calls the function once and keeps the reader it returns. A new reader at each draw would
  // forget the finished blocks and read the whole text again.
  const [read] = useState(createBlockReader);
  const blocks = read(text);
  // Blocks are keyed by place, which suits text that grows at its end: a finished block keeps its
  // place, and so its component.
  return (
    <div className="flex flex-col gap-2 text-read leading-[21px] break-words select-text">
      {blocks.map((block, place) => (
        <ReplyBlock key={place} raw={block.raw} block={block} />
      ))}
    </div>
  );
});

/** `raw` tells whether anything changed: blocks that the agent has finished are not drawn again. */
const ReplyBlock = memo(
  function ReplyBlock({ block }: { raw: string; block: Token }) {
    const { project } = useChatPlace();
    // The comparison of `raw` covers props alone; a change in either context still redraws the
    // block.
    const isForeign = use(ForeignTextContext);
    // Paths in foreign text are not looked up in this project, so such a block is drawn as words.
    const files = isForeign ? undefined : filesOfBlock(block, project.path);
    if (files) return <ReplyFiles files={files} />;
    switch (block.type) {
      case 'heading':
        return (
          <p data-reply-heading={(block as Tokens.Heading).depth} className="mt-1 font-title first:mt-0">
            <ReplyInline tokens={(block as Tokens.Heading).tokens} />
          </p>
        );
      case 'list':
        return <ReplyList list={block as Tokens.List} />;
      case 'blockquote':
        return (
          <blockquote data-reply-quote className="flex flex-col gap-2 pl-3 text-ink-2">
            {(block as Tokens.Blockquote).tokens.map((inner, place) => (
              <ReplyBlock key={place} raw={inner.raw} block={inner} />
            ))}
          </blockquote>
        );
      // The reader drops these between top-level blocks, but they still turn up inside quotes and
      // list items.
      case 'space':
        return null;
      case 'hr':
        return <hr data-reply-rule className="border-line" />;
      case 'code':
        return (
          <pre
            data-reply-code
            className="overflow-x-auto rounded-control bg-sunk px-2.5 py-2 font-mono text-micro leading-[17px]"
          >
            {(block as Tokens.Code).text}
          </pre>
        );
      case 'table':
        return <ReplyTable table={block as Tokens.Table} />;
      // Paragraphs bring inline tokens. A block without them, such as raw HTML, is passed on as a
      // single token and comes out as visible text, not as markup.
      default:
        return (
          <p className="whitespace-pre-line">
            <ReplyInline tokens={'tokens' in block && block.tokens ? block.tokens : [block]} />
          </p>
        );
    }
  },
  (before, now) => before.raw === now.raw,
);

function ReplyList({ list }: { list: Tokens.List }) {
  // Text and checkboxes go straight to the inline renderer, so an item's words get no paragraph
  // around them. A nested list or a code block goes through ReplyBlock again.
  const items = list.items.map((item, place) => (
    <li key={place} className="pl-0.5">
      {item.tokens.map((inner, at) =>
        inner.type === 'text' || inner.type === 'checkbox' ? (
          <ReplyInline key={at} tokens={(inner as Tokens.Text).tokens ?? [inner]} />
        ) : (
          <ReplyBlock key={at} raw={inner.raw} block={inner} />
        ),
      )}
    </li>
  ));
  // The start number is handed on: a list that an agent begins at 4 counts from 4.
  return list.ordered ? (
    <ol
      data-reply-list
      start={Number(list.start) || 1}
      className="list-decimal space-y-1 pl-5 marker:text-ink-3 [&_ul]:list-[circle]"
    >
      {items}
    </ol>
  ) : (
    <ul data-reply-list className="list-disc space-y-1 pl-5 marker:text-ink-3 [&_ul]:list-[circle]">
      {items}
    </ul>
  );
}

/**
 * Cells hold inline tokens only, so they skip ReplyBlock. The wrapper scrolls sideways, which
 * keeps a wide table from stretching the chat.
 */
function ReplyTable({ table }: { table: Tokens.Table }) {
  return (
    <div data-reply-table className="overflow-x-auto">
      <table className="w-full text-left text-tool">
        <thead>
          <tr>
            {table.header.map((cell, place) => (
              <th key={place} className="border-b border-line-strong py-1 pr-3 font-strong">
                <ReplyInline tokens={cell.tokens} />
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {table.rows.map((row, place) => (
            <tr key={place}>
              {row.map((cell, at) => (
                <td key={at} className="border-b border-line py-1 pr-3 align-top">
                  <ReplyInline tokens={cell.tokens} />
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
