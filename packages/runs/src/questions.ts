import type { Answers, Ask, QuestionItem, QuestionOption } from '@vantora/studio-contracts/runs/question.ts';
import { UPLOAD_PREFIX } from '@vantora/studio-contracts/runs/question.ts';

import { factsOf } from '@vantora/agents/engines.ts';
import { type Fields, fieldsOf, listOf, textOf } from '@vantora/agents/parsers/parser.ts';

/** A question that Claude Code asks through its own tool, on its output. */
export function claudeQuestion(line: Fields): Ask | undefined {
  const request = fieldsOf(line.request);
  if (line.type !== 'control_request' || request?.tool_name !== 'AskUserQuestion') return undefined;
  const requestId = textOf(line.request_id);
  const input = fieldsOf(request.input) ?? {};
  const items = listOf(input.questions)
    .filter(({ question }) => textOf(question))
    .map((entry) => item(entry, { id: textOf(entry.question), multiple: entry.multiSelect === true, other: true }));
  if (!requestId || !items.length) return undefined;
  return { engine: 'claude', requestId, toolUseId: textOf(request.tool_use_id), input, items, resolve: () => {} };
}

/** The same from Codex, a request of its own protocol. */
export function codexQuestion(message: Fields): Ask | undefined {
  const requestId = message.id;
  if (message.method !== 'item/tool/requestUserInput') return undefined;
  if (typeof requestId !== 'string' && typeof requestId !== 'number') return undefined;
  const items = listOf(fieldsOf(message.params)?.questions)
    .filter(({ id }) => textOf(id))
    .map((entry) => {
      const secret = entry.isSecret === true;
      const other = entry.isOther === true || !listOf(entry.options).length;
      return { ...item(entry, { id: textOf(entry.id), multiple: false, other }), secret };
    });
  return items.length ? { engine: 'codex', requestId, items, resolve: () => {} } : undefined;
}

function item(entry: Fields, own: Pick<QuestionItem, 'id' | 'multiple' | 'other'>): QuestionItem {
  const options: QuestionOption[] = listOf(entry.options).map((option) => ({
    label: textOf(option.label),
    description: textOf(option.description),
  }));
  return { ...own, header: textOf(entry.header), ...splitQuestion(textOf(entry.question)), options, secret: false };
}

/** Questions that an agent has left for later, as titles with words to choose from. */
export function listedQuestions(list: Fields): { id: string; items: QuestionItem[] } | undefined {
  const items = listOf(list.questions).flatMap(({ options, title }, index) => {
    const labels = Array.isArray(options) ? options.filter((label) => textOf(label)) : [];
    const entry = { question: title, options: labels.map((label) => ({ label })) };
    return textOf(title) ? [item(entry, { id: String(index), multiple: false, other: true })] : [];
  });
  return items.length ? { id: textOf(list.id), items } : undefined;
}

/** An agent's own tool for questions takes words alone, so these may end with "[at 3.5-6s]" or "[asked: TOPIC]". */
export function splitQuestion(text: string): Pick<QuestionItem, 'question' | 'place' | 'asked'> {
  const at = /\s*\[at (\d+(?:\.\d+)?)s?(?:\s*[-–]\s*(\d+(?:\.\d+)?)s?)?\]/.exec(text);
  const asked = /\s*\[asked: ([^\]]+)\]/.exec(text);
  return {
    question: text.replace(at?.[0] ?? '', '').replace(asked?.[0] ?? '', ''),
    ...(at && { place: { start: Number(at[1]), ...(at[2] && { end: Number(at[2]) }) } }),
    ...(asked && { asked: asked[1] }),
  };
}

/** The answers as they may go on, or nothing when one of them is missing or does not fit its question. */
export function checkAnswers(ask: Ask, answers: unknown): Answers | undefined {
  const given = fieldsOf(answers);
  if (!given) return undefined;
  const items = ask.stacking ? ask.items.filter(({ id }) => Object.hasOwn(given, id)) : ask.items;
  const checked = items.map((asked) => [asked.id, answersTo(asked, given[asked.id], ask.engine)] as const);
  if (!checked.length || checked.some(([, words]) => !words)) return undefined;
  return Object.fromEntries(checked) as Answers;
}

function answersTo(asked: QuestionItem, given: unknown, engine: Ask['engine']): string[] | undefined {
  if (!Array.isArray(given)) return undefined;
  const words = given.map((word) => textOf(word).trim()).filter(Boolean);
  if (!words.length || (words.length > 1 && !asked.multiple)) return undefined;
  const known = (word: string) =>
    asked.options.some(({ label }) => label === word) || (asked.upload === true && word.startsWith(UPLOAD_PREFIX));
  const free = (word: string) => asked.other && !(engine === 'app' && word.startsWith(UPLOAD_PREFIX));
  return words.every((word) => known(word) || free(word)) ? words : undefined;
}

/** The line that hands the answers to the agent. */
export function answerLine(ask: Ask, answers: Answers): object {
  if (factsOf(ask.engine)?.worksAsServer) {
    const all = ask.items.map(({ id }) => [id, { answers: (answers[id] ?? []).map(withoutPrefix) }]);
    return { id: ask.requestId, result: { answers: Object.fromEntries(all) } };
  }
  const words = ask.items.map(({ id }) => [id, (answers[id] ?? []).map(withoutPrefix).join(', ')]);
  const note = uploadsNote(answers);
  if (note) words.at(-1)![1] += ` (${note})`;
  return allowLine(ask.requestId, { ...ask.input, answers: Object.fromEntries(words) }, ask.toolUseId);
}

const withoutPrefix = (word: string) => (word.startsWith(UPLOAD_PREFIX) ? word.slice(UPLOAD_PREFIX.length) : word);

/** Files that came as answers lie in the project already. */
export function uploadsNote(answers: Answers): string | undefined {
  const uploads = Object.values(answers)
    .flat()
    .filter((word) => word.startsWith(UPLOAD_PREFIX));
  if (!uploads.length) return undefined;
  const [files, which] = uploads.length === 1 ? ['a file', 'that path'] : [`${uploads.length} files`, 'those paths'];
  const paths = uploads.map(withoutPrefix);
  // One that holds a comma would read as two.
  const names = paths.map((path) => (path.includes(',') ? JSON.stringify(path) : path)).join(', ');
  return `The person uploaded ${files}, copied into the project automatically: ${names}. Use ${which}; nothing else needs copying or importing.`;
}

function allowLine(requestId: string | number, updatedInput: object, toolUseID?: string): object {
  const response = { behavior: 'allow', updatedInput, ...(toolUseID && { toolUseID }) };
  return { type: 'control_response', response: { subtype: 'success', request_id: requestId, response } };
}

/** What the chat keeps of answered questions. */
export function answeredRecords({ items }: Ask, answers: Answers, after: number) {
  return items
    .filter(({ id }) => answers[id])
    .map(({ id, header, question, secret }) => ({
      label: header || question,
      answer: secret ? 'Hidden' : answers[id]!.join(', '),
      ...(!secret && { parts: answers[id] }),
      after,
    }));
}

/** What the project keeps of an answer: the whole question, for checks that need the person's yes. */
export const keptAnswer = ({ asked, question, secret }: QuestionItem, answer: string) => ({
  question,
  ...(asked && { asked }),
  answer: secret ? 'Hidden' : answer,
});

/** The answer to a call of one of these tools: what a profile serves for the app needs no yes. */
export function approvedCall(line: Fields, tools: readonly string[]): object | undefined {
  const { input, subtype, tool_name: name, tool_use_id: id } = fieldsOf(line.request) ?? {};
  const isAsked = line.type === 'control_request' && subtype === 'can_use_tool' && tools.includes(textOf(name));
  return isAsked ? allowLine(textOf(line.request_id), fieldsOf(input) ?? {}, textOf(id)) : undefined;
}

/**
 * A call of Claude Code that its own rules leave to the person. Nobody is asked about single calls: what a run may do
 * was settled before it began. Answers nothing for other lines.
 */
export function refusedCall(line: Fields): { id: string; name: string; answer: object } | undefined {
  const request = fieldsOf(line.request);
  if (line.type !== 'control_request' || request?.subtype !== 'can_use_tool') return undefined;
  const response = {
    behavior: 'deny',
    message: 'The person does not allow this. Find another way, or say what you need.',
  };
  return {
    id: textOf(request.tool_use_id),
    name: textOf(request.tool_name),
    answer: {
      type: 'control_response',
      response: { subtype: 'success', request_id: line.request_id, response },
    },
  };
}
