/*
 * Works out what is still to be asked about a film made after a reference, and holds the line that
 * the agent gets for each answer. recreateQuestions picks the questions from the facts and puts
 * them in order; those whose options depend on the facts are built afresh, the others are
 * constants. No state is kept: answers come in as a record from question id to option value, and
 * chosenOption reads them. An unanswered question counts as answered with its first option, so the
 * order of options sets the defaults.
 */
import {
  avatarEngineIds,
  avatarEngines,
  isOrrery6,
  type AvatarEngine,
} from '@vantora/studio-contracts/making/avatarWish.ts';
import { presenterPrice, videoPrice } from '@vantora/studio-contracts/making/prices.ts';
import { videoModels, type VideoModelId } from '@vantora/studio-contracts/making/videoModels.data.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/**
 * These ids are also the keys under which answers are looked up.
 */
type QuestionId = 'model' | 'enhance' | 'voice' | 'words' | 'format';

export interface RecreateOption {
  /** What is kept of the answer. */
  value: string;
  label: string;
  description?: string;
  /** As the agent is told. */
  line: string;
  /** In plan credits. */
  credits?: number;
}

/** Something that the reference leaves open; the first option holds until another is taken. */
export interface RecreateQuestion {
  id: QuestionId;
  header: string;
  question: string;
  options: RecreateOption[];
}

export type Shape = 'landscape' | 'portrait' | 'square';

/**
 * The order of these keys is the order in which formatQuestion lists the shapes that differ from
 * the reference.
 */
export const shapeNames: Record<Shape, string> = { landscape: 'Wide', portrait: 'Tall', square: 'Square' };

export interface RecreateFacts {
  /** Who is seen; null: nobody has to be. */
  camera: 'copy' | 'avatar' | null;
  /** An avatar that there is already, or a photo of which one is made. */
  hasPresenter: boolean;
  /**
   * An episode is asked neither for words nor for a format, and is not offered a film without a
   * voice.
   */
  isSeries: boolean;
  /** The person has said what the film is about. */
  hasWords: boolean;
  /**
   * Without them the questions about model, gestures and voice all fall away.
   */
  hasServices: boolean;
  /**
   * Lets the engines that isOrrery6 recognises into the model question.
   */
  hasOrrery6: boolean;
  /** Who speaks, where the person has picked somebody. */
  voice: { id: string; name: string } | null;
  shape: Shape;
  /** Of the reference. */
  seconds: Seconds;
}

/**
 * Stands in where the length is zero, so that prices are not worked out for a film of no length.
 */
const usualSeconds: Seconds = 30;
const longest: Seconds = 600;

/** What is asked about a film whose pictures or voice are made, one after another. */
export function recreateQuestions(facts: RecreateFacts, answers: Readonly<Record<string, string>>): RecreateQuestion[] {
  // An empty list is possible: a series without services leaves nothing to ask.
  const { camera, hasServices, hasWords, isSeries } = facts;
  const questions: RecreateQuestion[] = [];
  if (camera === 'avatar' && hasServices) {
    const model = modelQuestion(facts);
    questions.push(model);
    // This needs the model question first, since it goes by the model that holds now. With no
    // answer yet that is the first option, so gestures can be asked about before anything is
    // pressed.
    if (isOrrery6(chosenOption(model, answers).value)) questions.push(enhanceQuestion);
  }
  if (hasServices) questions.push(voiceQuestion(facts));
  if (camera === 'avatar' && !isSeries && !hasWords) questions.push(wordsQuestion);
  if (!isSeries) questions.push(formatQuestion(facts));
  return questions;
}

/**
 * An answer whose option is no longer offered matches nothing and gives way to the first option,
 * so old answers need no clearing when the facts change. Every question must therefore have at
 * least one option.
 */
export const chosenOption = ({ id, options }: RecreateQuestion, answers: Readonly<Record<string, string>>) =>
  options.find(({ value }) => value === answers[id]) ?? options[0]!;

const spokenBy = (name: string) => `speaking shots by ${name}`;

function modelQuestion({ hasOrrery6, hasPresenter, seconds }: RecreateFacts): RecreateQuestion {
  // Prices are for whole seconds, rounded up and capped: 12.2 gives 13, 900 gives 600, and 0 gives
  // 30.
  const length = Math.min(longest, Math.ceil(seconds || usualSeconds));
  // Without a presenter no avatar engine is left, and the video models alone make up the list.
  const avatars = avatarEngineIds.filter((id) => hasPresenter && (hasOrrery6 || !isOrrery6(id)));
  // Avatar engines stand before video models, so the first engine left is the default. A video
  // model without a price is shown with 0 credits rather than dropped.
  return {
    id: 'model',
    header: 'Model',
    question: 'Which AI model should make it?',
    options: [
      ...avatars.map((id: AvatarEngine) => ({
        value: id,
        label: avatarEngines[id],
        description: 'Speaks to the camera',
        line: `[model: ${id}; ${spokenBy(avatarEngines[id])}; silent and moving shots by ${videoModels['zentrik-tessel-1'].name}]`,
        credits: presenterPrice(length, id).amount!,
      })),
      ...(Object.keys(videoModels) as VideoModelId[]).map((id) => ({
        value: id,
        label: videoModels[id].name,
        description: 'Moves through the scene; the lips are matched afterwards',
        line: `[model: ${id}; ${spokenBy(videoModels[id].name)} with a lip-sync pass; silent and moving shots by ${videoModels[id].name}]`,
        credits: videoPrice({ model: id, duration: length })?.amount ?? 0,
      })),
    ],
  };
}

const enhanceQuestion: RecreateQuestion = {
  id: 'enhance',
  header: 'Gestures',
  question: 'Should they move with their words?',
  options: [
    { value: 'friendly', label: 'Gestures', description: 'Hands and face go with what is said', line: '[enhance: on]' },
    { value: 'off', label: 'No gestures', description: 'They stand still and speak', line: '[enhance: off]' },
  ],
};

/**
 * Descriptions that depend on who is on camera are added in voiceQuestion, which spreads these
 * into new objects and leaves the shared ones as they are.
 */
const voices = {
  takes: {
    value: 'takes',
    label: 'As recorded',
    description: 'Your takes as you recorded them',
    line: "[voice: my takes' own voice]",
  },
  own: { value: 'own', label: 'Your own voice', line: '[voice: my own voice; ask me which one]' },
  made: { value: 'made', label: 'A ready-made voice', line: '[voice: a ready-made Zentrik voice that fits]' },
  like: {
    value: 'like',
    label: 'Voice as in the reference',
    description: 'A ready-made one, if somebody speaks there',
    line: '[voice: as in the reference: a ready-made Zentrik voice if somebody speaks there, else none]',
  },
  none: {
    value: 'none',
    label: 'No voice',
    description: 'The video has no spoken voice',
    line: '[voice: none, the video has no spoken voice]',
  },
};

function voiceQuestion({ camera, isSeries, voice }: RecreateFacts): RecreateQuestion {
  const anew = "Says your takes' words; lips won't match on camera";
  // The first entry is the default: the takes' own sound for a copy, a ready-made voice for an
  // avatar, and the reference's manner where nobody has to be seen.
  const options =
    camera === 'copy'
      ? [
          voices.takes,
          { ...voices.own, description: `One you made in Zentrik. ${anew}` },
          { ...voices.made, description: anew },
        ]
      : // Neither needs another word from the person, who may press at once.
        [
          camera === 'avatar' ? voices.made : voices.like,
          { ...voices.own, description: 'One you made in Zentrik, or make one now' },
          ...(camera === 'avatar' ? [] : [voices.made]),
        ];
  // A picked voice comes last, so it holds only when the answer is 'picked'; passing a voice alone
  // does not choose it. With no camera, no series and a picked voice the order is like, own, made,
  // none, picked.
  return {
    id: 'voice',
    header: 'Voice',
    question: camera === 'avatar' ? 'What voice should they have?' : 'Whose voice should your video have?',
    options: [
      ...options,
      ...(camera === 'avatar' || isSeries ? [] : [voices.none]),
      ...(voice
        ? [
            {
              value: 'picked',
              label: voice.name,
              line: `[voice: the Zentrik voice ${voice.name} (voice_id ${voice.id})]`,
            },
          ]
        : []),
    ],
  };
}

const wordsQuestion: RecreateQuestion = {
  id: 'words',
  header: 'Script',
  question: 'Want to change what they say?',
  options: [
    {
      value: 'new',
      label: 'New words',
      description: 'A new topic, or your own script',
      line: '[words: new words on my topic]',
    },
    {
      value: 'original',
      label: 'The original script',
      description: 'What the reference says',
      line: '[words: the original script]',
    },
  ],
};

function formatQuestion({ shape }: RecreateFacts): RecreateQuestion {
  // The reference's own shape is taken out here and put back in front below, which makes it the
  // default: portrait gives portrait, landscape, square.
  const others = (Object.keys(shapeNames) as Shape[]).filter((one) => one !== shape);
  return {
    id: 'format',
    header: 'Format',
    question: 'Keep the same format?',
    options: [shape, ...others].map((one) => ({
      value: one,
      label: one === shape ? `${shapeNames[one]}, like the reference` : shapeNames[one],
      ...(one === shape && { description: 'The shape it was made for' }),
      line: `[format: ${one}]`,
    })),
  };
}
