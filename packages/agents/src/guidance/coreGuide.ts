/*
 * Builds an agent's standing instructions from fixed texts, and a short hash to compare them by.
 * Engine, features, named skills and offered tools decide which paragraphs go in; skill names are
 * resolved after joining. The fingerprint runs the same builder, except where a launcher brings
 * the guidance.
 */
import { contentHash } from '@vantora/system/files/contentVersion.ts';

import { factsOf } from '../engines.ts';
import { markMissingTools } from '../skills/markMissingTools.ts';
import type { RunGuides } from '../skills/runGuides.ts';
import { guideTexts } from './coreGuide.data.ts';

type Guided = Partial<Pick<RunGuides, 'features' | 'named' | 'tools'>>;

/** Standing instructions of an agent that works in a project; the same text for each request, so that its process can go on. */
export function coreGuideText(engine: string, { features = [], named = [], tools }: Guided = {}): string {
  const {
    answer,
    ask,
    avatarFootage,
    avatarSteps,
    cards,
    film,
    place,
    regenerate,
    screenStudio,
    skills,
    transcripts,
    work,
  } = guideTexts;
  const fileOf = (name: string) => named.find((skill) => skill.name === name)?.file;
  // Underscores count as dots, so media_find answers to media.find. Without tools this is falsy,
  // and the last paragraph uses cards.
  const has = (tool: string) => tools?.offered.some((name) => name.replaceAll('_', '.') === tool);
  const check = factsOf(engine)?.checkedByApp ? guideTexts.checkedByApp : guideTexts.check;
  const paragraphs = [
    place,
    film,
    fileOf('vantora-core') && `${skills} ${regenerate}`,
    `${work}\n- ${check}`,
    has('voice.transcribeAudio') && transcripts,
    features.includes('plugins') && !fileOf('screen-studio') && screenStudio,
    features.includes('avatar-footage') && avatarFootage,
    has('media.find') && features.includes('orrery-6') && avatarSteps,
    `${has('app.sendMessage') ? ask : cards} ${answer}`,
  ];
  // Paragraphs whose condition failed drop out here. {media-use} becomes its file, or the bare
  // name if the engine lists skills or no file is known; JSON in cards stays whole, as a quote
  // follows its bracket.
  const text = paragraphs
    .filter(Boolean)
    .join('\n\n')
    .replaceAll(/\{([\w-]+)\}/g, (_, name: string) => (!factsOf(engine)?.listsSkills && fileOf(name)) || name);
  return tools ? markMissingTools(text, tools) : text;
}

/** Tells apart what two runs were told, wherever the app is installed. `harness`: a launcher brings the guidance. */
export function guideFingerprint(
  engine = '',
  { features = [], harness = engine === 'quor' }: { features?: string[]; harness?: boolean } = {},
): string {
  // A fixed file in place of an installed path keeps the hash independent of folders; the name
  // lets the skills paragraph in.
  const named = [{ name: 'vantora-core', command: '', file: '<core guide>' }];
  const source = harness
    ? `${engine === 'quor' ? 'quor' : 'vodi'} ${features.join(',')}`
    : coreGuideText(engine, { named });
  return contentHash(source).slice(0, 16);
}
