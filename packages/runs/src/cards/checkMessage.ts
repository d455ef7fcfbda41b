/*
 * Describes and checks what an agent may send to the person through a tool call. The schemas set
 * shapes and lengths; checkMessage then applies the rules that span several fields and throws a
 * Refusal that begins with the field at fault. It builds a message from text and files, plus at
 * most one of questions, motions, projects or a chat offer, using the readers shared with marked
 * cards. showMessage puts the result on the job, except for the questions.
 */
import type { AgentJob, JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { MOTION_MOVES, MOTION_TRIGGERS } from '@vantora/studio-contracts/runs/motionCard.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { z } from 'zod';

import { splitQuestion } from '../questions.ts';
import { isInsidePath, planProblem, readChatOffer, readMotionCard, readPlan } from './cards.ts';

/**
 * Trims before it measures, so text of blanks alone fails the minimum of 1.
 */
const words = (most: number) => z.string().trim().min(1).max(most);
const path = words(1000);

/**
 * A strict object refuses keys it does not know, so a misspelt field comes back as an error
 * instead of being ignored.
 */
const choice = z.strictObject({
  id: words(80),
  label: words(80),
  detail: z.string().max(200).optional(),
  picture: path.optional().describe('A picture of the project; all choices have one, or none'),
  recommended: z.boolean().optional(),
});

const question = z.strictObject({
  id: words(80),
  header: z.string().max(40).optional().describe('One or two words'),
  question: words(500),
  choices: z.array(choice).max(12).optional().describe('Without any the person writes the answer'),
  multiple: z.boolean().optional(),
  secret: z.boolean().optional().describe('The answer is never shown again'),
  about: z
    .union([z.strictObject({ start: z.number().min(0), end: z.number().optional() }), z.strictObject({ image: path })])
    .optional()
    .describe('The seconds of the film, or the picture, that it is about'),
  upload: z.boolean().optional().describe('A file is an answer too'),
  avatar: z.strictObject({ seconds: z.number().positive() }).optional().describe('The person chooses an avatar'),
});

/**
 * Label, detail and prompt have the same limits as in readMotionCard and pass uncut. A title may
 * have 200 characters here, but the card keeps the first 60.
 */
const motions = z.strictObject({
  title: words(200),
  choices: z.array(
    z.strictObject({
      motion: z.enum(MOTION_MOVES),
      label: words(40),
      detail: z.string().max(120),
      prompt: words(1000).describe('The request that you get when it is chosen'),
    }),
  ),
  trigger: z.enum(MOTION_TRIGGERS).optional(),
  previewOn: z
    .union([path, z.strictObject({ lines: z.array(z.string()) })])
    .optional()
    .describe('A picture or clip of the project, or one or two lines of text'),
});

/** What an agent can put before the person. */
export const messageInput = {
  text: z.string().trim().max(2000).optional().describe('One or two plain sentences'),
  files: z.array(path).max(8).optional().describe('Pictures, films or sounds of the project to show'),
  questions: z.array(question).min(1).max(4).optional().describe('The call waits for the answers'),
  motions: motions.optional().describe('Ways in which something could move; the chat plays each'),
  projects: z
    .strictObject({
      title: z.string(),
      projects: z.array(z.strictObject({ name: z.string(), brief: z.string() })),
      copy: z.boolean().optional().describe('Each begins as a copy of this film, as versions of it do'),
    })
    .optional()
    .describe('Several films, each to become a project of its own'),
  chat: z
    .strictObject({ title: words(80), brief: words(4000) })
    .optional()
    .describe('Offers to go on in a new chat, which begins with the brief'),
};

/**
 * Derived from the schema, so a changed field shows up as a type error in the checks below.
 */
type MessageInput = z.infer<z.ZodObject<typeof messageInput>>;

/**
 * Holds at most one of items, motion, plan and chatOffer, with or without a message beside it.
 */
export interface CheckedMessage extends Pick<AgentJob, 'motion' | 'plan' | 'chatOffer'> {
  message?: NonNullable<AgentJob['messages']>[number];
  items?: QuestionItem[];
}

/**
 * The return type `never` lets it stand after `??`, where the value on the left then counts as
 * present.
 */
function refuse(field: string, problem: string): never {
  throw new Refusal(`${field}: ${problem}`);
}

const repeats = (names: string[]) => new Set(names).size < names.length;

/** Refusals name the field, so that the agent can mend its call. */
export function checkMessage(input: MessageInput): CheckedMessage {
  const { chat, files = [], motions: moves, projects, questions, text } = input;
  // Text and files are not in this list, as they may go along with any one of the four.
  const given = (['questions', 'motions', 'projects', 'chat'] as const).filter((name) => input[name]);
  if (given.length > 1) {
    throw new Refusal(`give only one of questions, motions, projects, chat; got ${given.join(' and ')}`);
  }
  const attachments = files.map((file) => ({ path: file, kind: kindOf(file) }));
  const said = { ...(text && { text }), ...(files.length > 0 && { attachments }) };
  // Undefined when nothing was said; spreading it below then adds no `message` key.
  const message = text || files.length ? { message: said } : undefined;
  if (questions) return { ...message, items: checkQuestions(questions) };
  if (moves) return { ...message, motion: checkMotions(moves) };
  // readPlan gives undefined just when planProblem has something to say, so the `!` holds and the
  // refusal has words.
  if (projects) return { ...message, plan: readPlan(projects) ?? refuse('projects', planProblem(projects)!) };
  if (chat) return { ...message, chatOffer: readChatOffer(chat) };
  // Files alone are enough. An empty call, `{}`, ends here.
  return message ?? refuse('text', 'send words, files, questions, motions, projects or chat');
}

function checkQuestions(entries: z.infer<typeof question>[]): QuestionItem[] {
  const later = "after the person's reply";
  if (repeats(entries.map(({ id }) => id))) refuse('questions', 'two questions share an id');
  // Counts pictures only; several questions may each be about seconds of the film.
  if (entries.filter(({ about }) => about && 'image' in about).length > 1) {
    refuse('questions', `select only one picture subject per card; ask the next selection ${later}`);
  }
  // Refused in either place: one avatar question among two is enough.
  if (entries.length > 1 && entries.some(({ avatar }) => avatar)) {
    refuse('questions', `an avatar question is a card of its own; ask the rest ${later}`);
  }
  return entries.map((entry, index) => {
    const { about, avatar, choices = [], header = '', id, multiple = false, secret = false, upload } = entry;
    const field = `questions[${index}]`;
    checkChoices(choices, `${field}.choices`);
    // A moment may start and end at the same second: 3 to 3 passes, 3 to 2 is refused. Without an
    // end there is nothing to compare.
    if (about && 'image' in about) checkPicture(about.image, `${field}.about.image`);
    else if (about?.end !== undefined && about.end < about.start) refuse(`${field}.about`, 'end is before start');
    // The ids of the choices are not passed on. The label is what tells the options apart from
    // here, which is why checkChoices wants labels to be unique.
    const options = choices.map(({ detail = '', label, picture, recommended }) => ({
      label,
      description: detail,
      ...(picture && { picture }),
      ...(recommended && { recommended }),
    }));
    // Absent or false extras are left out as keys. `about` goes on under the name `place`.
    const more = { ...(about && { place: about }), ...(upload && { upload }), ...(avatar && { avatar }) };
    return { id, header, ...splitQuestion(entry.question), options, multiple, other: true, secret, ...more };
  });
}

function checkChoices(choices: z.infer<typeof choice>[], field: string): void {
  if (repeats(choices.map(({ id }) => id))) refuse(field, 'two choices share an id');
  // Compared without case, so 'Warm' and 'warm' clash even when their ids differ.
  if (repeats(choices.map(({ label }) => label.toLowerCase()))) refuse(field, 'two choices share a label');
  const shown = choices.filter(({ picture }) => picture);
  // With three choices, one or two pictures are refused; none or three pass.
  if (shown.length && shown.length < choices.length) refuse(field, 'give every choice a picture, or none');
  for (const { id, picture } of shown) checkPicture(picture!, `${field}.${id}.picture`);
}

/**
 * Looks at the path and the kind that its name gives; it does not ask whether the file exists.
 */
function checkPicture(file: string, field: string): void {
  if (!isInsidePath(file)) refuse(field, `${file} is not a path inside the project`);
  if (kindOf(file) !== 'image') refuse(field, `${file} is not an image`);
}

function checkMotions({ choices, previewOn, title, trigger }: z.infer<typeof motions>) {
  // readMotionCard would quietly drop the second of the two, so the repeat is refused here, where
  // the agent hears of it.
  if (repeats(choices.map(({ motion }) => motion))) refuse('motions.choices', 'two choices preview the same motion');
  if (typeof previewOn === 'string') {
    const field = 'motions.previewOn';
    if (!isInsidePath(previewOn)) refuse(field, `${previewOn} is not a path inside the project`);
    if (!['image', 'video'].includes(kindOf(previewOn))) refuse(field, `${previewOn} is not a picture or a clip`);
  }
  // Renames the fields to those that readMotionCard reads.
  const options = choices.map(({ detail, label, motion, prompt }) => ({
    id: motion,
    name: label,
    line: detail,
    prompt,
  }));
  // A string becomes a path; an object with lines is passed on as it is. Lines that readMotionCard
  // finds unfit cost the card its preview, not its options.
  const asset = typeof previewOn === 'string' ? { path: previewOn } : previewOn;
  return readMotionCard({ title, options, trigger, asset }) ?? refuse('motions', 'the card has no motion to show');
}

/** All but its questions, which wait for an answer. The caller publishes. */
export function showMessage(job: JobFacts, { items: _items, message, ...cards }: CheckedMessage): void {
  // Makes a new list instead of adding to the old one, so whoever holds the earlier list sees no
  // change.
  if (message) job.messages = [...(job.messages ?? []), message];
  // Writes only the keys that the message brought, so a new plan leaves an earlier motion card on
  // the job.
  Object.assign(job, cards);
}
