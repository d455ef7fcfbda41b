/*
 * Turns a flat list of transcript records into a session view. Records are walked in order and
 * handed by type to a reader, which works out who wrote the text and passes the result to the
 * shared turn builder. The slash command of the latest typed message is kept between records,
 * because a skill loaded afterwards is credited to it. Plugin work that the transcript does not
 * show is placed after the walk, and the prompt, tools and totals are then gathered from the same
 * records.
 */
import type { ContextPiece, ContextSource, SessionView } from '@vantora/studio-contracts/runs/sessionView.ts';

import { type Fields, fieldsOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { attachmentLabels } from './attachmentLabels.data.ts';
import { type Attribution, indexAttribution } from './attribution.ts';
import { contentText, createPieces, type MakePiece, partsOf, timeOf } from './pieces.ts';
import { deferredOf, lastShape, promptPartsOf, toolsOf } from './promptParts.ts';
import { createTurnBuilder, type TurnBuilder } from './turnBuilder.ts';

export interface ViewOptions {
  id: string;
  /** A helper agent of the session; null for the session itself. */
  agent: string | null;
  attribution: readonly Fields[];
  /** The app's own standing instructions, as recent runs were given them. */
  appended: readonly string[];
  subagents: readonly string[];
}

interface Reading {
  builder: TurnBuilder;
  attribution: Attribution;
  piece: MakePiece;
  /** The slash command that began the turn. */
  command: string;
}

/**
 * The closing tag must repeat the opening one through \1, so a block of another kind nested inside
 * stays part of the inner text.
 */
const taggedBlocks =
  /<(app_context|system-reminder|task-notification|local-command-caveat|local-command-stdout)>([^]*?)<\/\1>/g;
/**
 * The command message may stand before or after the name. Group 1 is the name and group 2 the
 * arguments, which are undefined when the tag is absent.
 */
const slashCommand =
  /(?:<command-message>[^]*?<\/command-message>\s*)?<command-name>([^]*?)<\/command-name>(?:\s*<command-message>[^]*?<\/command-message>)?(?:\s*<command-args>([^]*?)<\/command-args>)?/;

/** A transcript in the form of Claude Code as turns, with the author of every text that the model was given. */
export function buildSessionView(all: readonly Fields[], options: ViewOptions): SessionView {
  const { id, agent, appended, subagents } = options;
  // The session's own view leaves out sidechain records. A helper's view keeps them, since its own
  // records may carry that mark.
  const records = agent === null ? all.filter(({ isSidechain }) => !isSidechain) : all;
  const [builder, attribution] = [createTurnBuilder(records, subagents), indexAttribution(options.attribution)];
  const reading: Reading = { builder, attribution, piece: createPieces(), command: '' };
  for (const [place, record] of records.entries()) {
    // A record without a uuid is named by its place in the filtered list, such as record-7.
    const stepId = textOf(record.uuid) || `record-${place}`;
    if (record.type === 'user') readUser(record, stepId, reading);
    else if (record.type === 'assistant') builder.modelCall(record);
    else if (record.type === 'attachment') readAttachment(record, reading);
    else if (record.type === 'system') readSystem(record, stepId, builder);
  }
  // This has to follow the loop: it looks up tool steps and compaction steps that exist once the
  // records have been walked.
  addPluginWork(reading);

  const { turns } = builder;
  const { system, tools } = lastShape(records);
  // Takes the value from the latest record that has a non-empty one, so records lacking the field
  // do not blank it.
  const last = (name: string) => textOf(records.findLast((record) => textOf(record[name]))?.[name]);
  return {
    id,
    agent,
    cwd: last('cwd'),
    version: last('version'),
    model: builder.lastModel(),
    start: turns[0]?.start ?? 0,
    end: turns.reduce((latest, { end }) => Math.max(latest, end), 0),
    turns,
    subagents: [...subagents],
    prompt: promptPartsOf(system, attribution.prompt, appended),
    tools: toolsOf(tools, attribution.prompt),
    deferred: deferredOf(records),
    attributed: attribution.prompt !== undefined,
  };
}

function readUser(record: Fields, id: string, reading: Reading) {
  const { builder, piece } = reading;
  const results = partsOf(record, 'tool_result');
  for (const result of results) builder.toolResult(result, record);
  // A record that holds tool results is finished here, and text beside the results is not shown.
  // The calls were registered by earlier assistant records.
  if (results.length) return;
  const [text, time] = [contentText(fieldsOf(record.message)?.content), timeOf(record)];
  if (record.isCompactSummary)
    builder.addContext(piece({ at: 'claude-code', kind: 'compact summary' }, 'Compaction summary', text, time));
  else if (record.isMeta) readMeta(record, text, reading);
  else if (text.startsWith('[Request interrupted'))
    builder.add({ at: 'notice', id, time, level: 'interrupted', text }, time);
  else readTyped(text, time, reading);
}

/** Said in the person's name by the program: mostly a skill that was loaded. */
function readMeta(record: Fields, text: string, { builder, command, piece }: Reading) {
  // The tool id links the text to the call that loaded it. Without a known call, addContext puts
  // it in the current turn instead.
  const [tool, time] = [record.sourceToolUseID, timeOf(record)];
  const folder = /^Base directory for this skill: (.*)$/m.exec(text)?.[1]?.trim();
  if (folder === undefined)
    return builder.addContext(piece({ at: 'claude-code', kind: 'meta' }, 'Added as the person', text, time), tool);
  // The last non-empty path segment names the skill, with either kind of slash: both
  // /skills/review/ and C:\skills\review give review.
  const name = folder.split(/[/\\]/).findLast(Boolean) ?? 'skill';
  // A command may carry a prefix before the skill's name, so for the skill review both /review and
  // /kit:review count as having asked for it.
  const isAsked = command === `/${name}` || command.endsWith(`:${name}`);
  // The tool call that loaded the skill takes precedence over the slash command. An empty value
  // means that neither is known.
  const via = builder.tools.get(tool)?.name ?? (isAsked ? command : '');
  return builder.addContext(piece({ at: 'skill', name, via }, `Skill: ${name}`, text, time), tool);
}

function readTyped(text: string, time: number, reading: Reading) {
  const { attribution, builder, piece } = reading;
  const pieces: ContextPiece[] = [];
  // Tagged blocks are cut out first, then the first slash command, and what remains is what the
  // person typed. With /review as the name and src as the arguments, the piece is labelled /review
  // and the typed text is src.
  const typed = text
    .replaceAll(taggedBlocks, (_block, tag: string, inner: string) => {
      const author = tag === 'app_context' ? undefined : attribution.authorOf(inner);
      const own: ContextSource = tag === 'app_context' ? { at: 'app', kind: tag } : { at: 'claude-code', kind: tag };
      // A known plugin author outranks the tag's own source. App context skips the lookup and
      // stays with the app.
      const source = author ? { at: 'plugin' as const, plugin: author.plugin, hook: author.kind } : own;
      pieces.push(piece(source, `<${tag}>`, inner.trim(), time, author?.delivered));
      return '';
    })
    .replace(slashCommand, (_block, name: string, args: string | undefined) => {
      pieces.push(piece({ at: 'app', kind: 'slash command' }, name.trim(), name.trim(), time));
      return args ?? '';
    })
    .trim();
  // Labels of tagged blocks begin with an angle bracket, so a leading slash picks out the command.
  // A typed message without one clears the previous command.
  reading.command = pieces.find(({ label }) => label.startsWith('/'))?.label ?? '';
  // A message with nothing typed adds its pieces to the current turn instead of opening another.
  // The first message opens a turn even when it is empty, so its pieces have a place.
  if (typed || !builder.turns.length) builder.begin(time, typed, pieces);
  else for (const one of pieces) builder.addContext(one);
}

function readAttachment(record: Fields, { attribution, builder, piece }: Reading) {
  const { type, content, hookEvent, hookName, toolUseID } = fieldsOf(record.attachment) ?? {};
  // The suffix is removed to get back the id under which the call is registered: call_1-context
  // becomes call_1.
  const [kind, time, tool] = [textOf(type), timeOf(record), textOf(toolUseID).replace(/-context$/, '')];
  if (kind !== 'hook_additional_context') {
    const text = contentText(record.rendered);
    const label = attachmentLabels.get(kind) ?? kind.replaceAll('_', ' ');
    if (text.trim()) builder.addContext(piece({ at: 'claude-code', kind }, label, text, time), tool);
    return;
  }
  const hook = textOf(hookName) || textOf(hookEvent);
  for (const item of Array.isArray(content) ? content : [content]) {
    const text = contentText([item]);
    const author = attribution.authorOf(text, tool);
    // The lookup tries the text under this tool call first, then without a call. If no plugin is
    // known, a dot in the hook's name marks it as a mod, and other names count as hooks from
    // settings.
    const source: ContextSource = author
      ? { at: 'plugin', plugin: author.plugin, hook: author.kind === 'category' ? 'category guidance' : author.kind }
      : { at: hook.includes('.') ? 'mod' : 'settings-hook', hook };
    builder.addContext(piece(source, textOf(hookEvent) || hook, text, time, author?.delivered), tool);
  }
}

function readSystem(record: Fields, id: string, builder: TurnBuilder) {
  const [subtype, time] = [textOf(record.subtype), timeOf(record)];
  // The list of what the compaction became starts empty and is filled by addPluginWork.
  if (subtype === 'compact_boundary') builder.add({ at: 'compaction', id, time, became: [] }, time);
  else if (subtype !== 'stop_hook_summary') {
    // The subtype stands in for a missing level or text, so the notice is not left blank when
    // there is a subtype.
    const told = { level: textOf(record.level) || subtype, text: textOf(record.content) || subtype };
    builder.add({ at: 'notice', id, time, ...told }, time);
  }
}

/** What plugins did that leaves no trace of its own in the transcript. */
function addPluginWork({ attribution, builder: { tools, turns }, piece }: Reading) {
  const pieceOf = (label: string, { plugin, kind: hook, text, at, delivered }: Attribution['restorations'][number]) =>
    piece({ at: 'plugin', plugin, hook }, label, text, at, delivered);
  // Rewrites for a call that the transcript does not contain are dropped.
  for (const [tool, rewrites] of attribution.rewrites)
    tools.get(tool)?.rewrites.push(...rewrites.map((one) => pieceOf('Rewrote the result', one)));
  const compactions = turns.flatMap(({ steps }) => steps).filter((step) => step.at === 'compaction');
  for (const restored of attribution.restorations) {
    const injection = pieceOf('Restored after compaction', restored);
    // Chosen by distance in time, in either direction. With compactions at 1000 and 5000, a text
    // restored at 4200 is 3200 and 800 away and goes to the second. On a tie the earlier step
    // wins, because the sort is stable.
    const [nearest] = compactions.toSorted((a, b) => Math.abs(a.time - restored.at) - Math.abs(b.time - restored.at));
    // Used when there is no compaction at all: the text joins the latest turn begun by then, or
    // the first turn if it predates them all. Without turns it is dropped.
    const turn = turns.findLast(({ start }) => start <= restored.at) ?? turns[0];
    if (nearest) nearest.became.push(injection);
    else turn?.steps.push({ at: 'context', id: injection.id, injection });
  }
}
