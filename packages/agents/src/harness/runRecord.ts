import { buildSupports } from '@vantora/studio-contracts/flags/buildSupports.ts';
import type { FlagName } from '@vantora/studio-contracts/flags/flags.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';

import { join } from 'node:path';
import { writableDirs } from '../commandLines/runOptions.ts';
import { engineLabel } from '../engines.ts';
import type { Launch } from '../launch/launch.ts';

/** In the project: where a launcher writes down what each plugin has put into a conversation, for the run inspector. */
export const attributionFolder = '.vantora/diagnostics/attribution';

/** The variable in which a launcher finds the record of its run. It holds tokens, so no command inherits it. */
export const recordVariable = 'VNA_AGENT_RUN';

/** They need more than their flags. */
const ofReferenceVideos = ['viral-clone', 'style-sampling'];

const features: [name: string, ...needs: FlagName[]][] = [
  ['brand-kits'],
  ['chat-html-pages', 'desktop-chat-html-pages'],
  ['viral-clone', 'desktop-omni-ref'],
  ['style-sampling', 'desktop-omni-ref', 'desktop-style-sampling'],
  ['youtube-publish', 'desktop-youtube-publish'],
  ['podcast-noise', 'desktop-podcast-noise'],
  ['podcast-grade', 'desktop-podcast-grade'],
  ['podcast-tone-grade', 'desktop-podcast-grade', 'desktop-podcast-tone-grade'],
  ['footage-graphics', 'desktop-footage-graphics'],
  ['repos', 'desktop-repos'],
  ['plugins', 'desktop-plugins'],
  ['orrery-6', 'desktop-orrery-6'],
  ['avatar-footage', 'desktop-orrery-6', 'desktop-workflow-recipes'],
];

/** What of the app is switched on now, as agents are told it. */
export function runFeatures(supports = buildSupports, isOn = (flag: FlagName) => Boolean(flagNow(flag))): string[] {
  return features
    .filter(([name]) => supports.referenceVideos || !ofReferenceVideos.includes(name))
    .filter(([, ...needs]) => needs.every((flag) => isOn(flag)))
    .map(([name]) => name);
}

const routes = ['moments', 'inspect', 'media', 'check', 'vision', 'warn', 'steer'];

/** What every launcher is told. `vantora`: the app's command, as a program and its arguments. */
export function runRecord({ engine, options, project }: Launch, vantora: readonly string[]) {
  const { abilities = [], pluginDirs: [guides] = [], readOnlyDirs, tools } = options;
  const addresses = routes.flatMap((name) => [
    [`${name}Url`, tools?.url.replace('/image/', `/${name}/`).split('?')[0]],
    [`${name}Token`, tools?.token],
  ]);
  return {
    attribution: { folder: join(project, attributionFolder), engine },
    profile: 'vantora-desktop',
    projectRoot: project,
    vantora,
    historyAuthor: engineLabel(engine),
    ...(Object.fromEntries(addresses) as Record<string, string | undefined>),
    access: { writableDirs: writableDirs(options), readOnlyDirs, mode: options.access },
    features: runFeatures(),
    coreGuide: guides && `${guides}/skills/vantora-core/SKILL.md`,
    abilities,
  };
}
