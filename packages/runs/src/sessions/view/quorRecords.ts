/*
 * Translates the hosted agent's events into transcript records that the view builder can read.
 * Events are handled in order, because the system text and model name from earlier events are
 * carried into later request and answer records. Texts that plugins wrote into a tool result are
 * split off as hook attachments for the same call. Event types without a counterpart yield no
 * records.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';

import { type Fields, fieldsOf, listOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';

/** A session of the hosted agent, as its store hands it over. An event is `{ type, seq, time, data }`. */
export interface QuorSession {
  id: string;
  header: Fields;
  events: readonly Fields[];
  /** Its attribution records. */
  injections: readonly Fields[];
  /** By "sha256:" and the hash of their bytes. */
  images: ReadonlyMap<string, { type: string; base64: string }>;
  modified: Epoch;
  bytes: number;
}

const textsOf = (content: unknown): string[] =>
  typeof content === 'string'
    ? [content]
    : listOf(content).flatMap(({ type, text }) => (type === 'text' ? textOf(text) : []));
const textBlock = (text: string) => ({ type: 'text', text });
/**
 * A missing time becomes the epoch, which timeOf later reads back as 0.
 */
const isoTime = (time: unknown) => new Date(numberOf(time) ?? 0).toJSON();

/** The same conversation in the form of Claude Code's transcripts, so that one view serves both. */
export function quorRecords({ header, events, injections, images }: QuorSession): Fields[] {
  // State carried between events: a request header uses the latest system text, and an answer the
  // latest model. Translating events out of order would pair them wrongly.
  let [system, model] = ['', ''];

  const imagesOf = (content: unknown) =>
    listOf(content)
      .filter(({ type }) => type === 'image')
      .map((part) => {
        const id = textOf(fieldsOf(part.attachment)?.id ?? part.attachmentId);
        // An id that is not "sha256:" and 64 lowercase hex digits is not looked up and ends in the
        // placeholder text.
        const image = /^sha256:[\da-f]{64}$/.test(id) ? images.get(id) : undefined;
        // Just these four image types are passed on. Another type, such as image/svg+xml, gets the
        // placeholder even when its bytes are present.
        if (!image || !/^image\/(?:png|jpeg|webp|gif)$/.test(image.type)) return textBlock('[image no longer on disk]');
        return { type: 'image', source: { type: 'base64', media_type: image.type, data: image.base64 } };
      });

  /** What plugins wrote into a result is shown as theirs, beside it. */
  function toolResult({ callId, content, isError }: Fields): Fields[] {
    // Takes the injections marked inline for this call. Their texts are trimmed here and the
    // result's texts are trimmed in the comparison, so outer whitespace does not prevent a match.
    const added = injections
      .filter(({ inline, toolUseId }) => inline && toolUseId === callId)
      .flatMap(({ entries, kind }) => listOf(entries).map(({ text }) => ({ kind, text: textOf(text).trim() })));
    const addedAs = (text: string) => added.find((one) => one.text === text.trim());
    // The result keeps the texts that match no injection. Its images follow them, so the original
    // mix of text and images is not preserved.
    const own = textsOf(content).filter((text) => !addedAs(text));
    const result = {
      tool_use_id: callId,
      content: [...own.map(textBlock), ...imagesOf(content)],
      is_error: isError === true,
    };
    // Goes through the result's content again, so an injection appears just when its text really
    // is in the result, and in that order.
    const hooks = textsOf(content).flatMap((text) => addedAs(text) ?? []);
    return [
      { type: 'user', message: { content: [{ type: 'tool_result', ...result }] } },
      ...hooks.map(({ kind, text }) => ({
        type: 'attachment',
        attachment: {
          type: 'hook_additional_context',
          toolUseID: callId,
          hookName: kind,
          hookEvent: kind,
          content: [text],
        },
      })),
    ];
  }

  function recordsOf({ type, seq, surfaceOp }: Fields, data: Fields): Fields[] {
    // Some events wrap their message and others are the message, so both forms are accepted.
    const message = fieldsOf(data.message) ?? data;
    const id = `quor-${String(seq)}`;
    switch (type) {
      case 'system/message':
        system = textsOf(message.content).join('\n');
        return [];
      case 'request/context':
        model = textOf(data.model) || model;
        return [];
      case 'request/header': {
        const tools = listOf(data.tools).map(({ name, description, parameters }) => ({
          name,
          description,
          input_schema: parameters,
        }));
        return [{ type: 'api-request-shape', shapeHash: id, shape: { system: [textBlock(system)], tools } }];
      }
      case 'user/message': {
        const content = [textBlock(textsOf(message.content).join('\n')), ...imagesOf(message.content)];
        // These flags choose the branch in readUser: a surface operation becomes a compaction
        // summary, and a message whose source is not the user, or is absent, counts as meta. Only
        // a message from the user can open a typed turn.
        const mark = surfaceOp ? { isCompactSummary: true } : { isMeta: fieldsOf(message.source)?.kind !== 'user' };
        return [{ type: 'user', uuid: id, message: { content }, ...mark }];
      }
      case 'assistant/message': {
        const content = listOf(message.content).flatMap(answerBlock);
        const usage = usageOf(fieldsOf(data.usage) ?? {});
        // The id joins turn and step, such as quor-2-0. The turn builder merges records that share
        // it into one model call.
        return [
          {
            type: 'assistant',
            message: { id: `quor-${String(data.turn)}-${String(data.step)}`, model, content, usage },
          },
        ];
      }
      case 'tool/result':
        return toolResult(message);
      case 'turn/end': {
        const reason = fieldsOf(data.reason);
        // The reason may be an object with a kind or a plain value. The error's message is
        // preferred as the text, with this word as fallback.
        const word = textOf(reason?.kind ?? data.reason);
        const content = textOf(fieldsOf(reason?.error)?.message) || word;
        // A completed turn needs no notice. Other endings become system records, which readSystem
        // shows as notices.
        return word === 'completed' ? [] : [{ type: 'system', subtype: word, level: word, content }];
      }
      default:
        return [];
    }
  }

  const { cwd, createdAt } = header;
  // The leading record carries the folder and version that the view looks up. Its type has no
  // reader, so it adds no step. Without a folder it is left out, and the version with it.
  return [
    ...(textOf(cwd) ? [{ type: 'meta', cwd, version: 'quor', timestamp: isoTime(createdAt) }] : []),
    ...events.flatMap((event) =>
      recordsOf(event, fieldsOf(event.data) ?? {}).map((record) => ({ ...record, timestamp: isoTime(event.time) })),
    ),
  ];
}

const usageOf = ({ inputTokens, outputTokens, cacheReadTokens, cacheWriteTokens }: Fields) => ({
  input_tokens: inputTokens,
  output_tokens: outputTokens,
  cache_read_input_tokens: cacheReadTokens,
  cache_creation_input_tokens: cacheWriteTokens,
});

/**
 * Block types other than these three are dropped.
 */
function answerBlock({ type, text, id, name, arguments: given }: Fields): Fields[] {
  if (type === 'reasoning') return [{ type: 'thinking', thinking: text }];
  if (type === 'text') return [{ type, text }];
  return type === 'tool-call' ? [{ type: 'tool_use', id, name, input: inputOf(textOf(given)) }] : [];
}

function inputOf(text: string): unknown {
  try {
    // Arguments arrive as JSON text. Empty text becomes an empty object, and text that does not
    // parse is kept whole under one key so that it can still be shown.
    return JSON.parse(text || '{}');
  } catch {
    return { arguments: text };
  }
}
