/*
 * Lists the models that OpenCode offers, in whichever way its version can tell them. Version 1 is
 * first asked for its verbose text, which already holds names and variants. Otherwise the plain
 * list of ids is joined with the details from the program's API, which only later versions are
 * asked for, and with the choice in the person's own settings, which may give one model its
 * default effort.
 */
import type { EngineModel } from '@vantora/studio-contracts/agents/engineList.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { askProgram, versionIn } from '../checks/askProgram.ts';
import { homeOf } from '../environment/agentHomes.ts';
import { withoutProjectConfig } from '../launch/opencode.ts';
import { parseSettings } from '../launch/ownSettings.ts';
import { fieldsOf, listOf, parseObject, textOf } from '../parsers/parser.ts';
import { offeredDefault, textsOf } from './modelFacts.ts';

const modelLine = /^[\w.-]+\/[\w.:@/-]+$/;

/** The model that the person's own settings choose, with the variant that they name for it. Later files win. */
async function configuredChoice(env: NodeJS.ProcessEnv): Promise<{ id: string; variant: unknown }> {
  const inFolder = (folder: string | undefined, ...names: string[]) =>
    folder ? names.map((name) => join(folder, name)) : [];
  const files = [
    ...inFolder(
      join(env.XDG_CONFIG_HOME || join(homeOf(env), '.config'), 'opencode'),
      'config.json',
      'opencode.json',
      'opencode.jsonc',
    ),
    ...(env.OPENCODE_CONFIG ? [env.OPENCODE_CONFIG] : []),
    ...inFolder(env.OPENCODE_CONFIG_DIR, 'opencode.json', 'opencode.jsonc'),
  ];
  const texts = await Promise.all(files.map((file) => readFile(file, 'utf8').catch(() => '')));
  // The texts are in rising order of weight, with the content from the environment last; files
  // that cannot be read count as empty. `findLast` takes one config whole, so a variant comes from
  // the same place as its model.
  const config = [...texts, env.OPENCODE_CONFIG_CONTENT ?? ''].map(parseSettings).findLast((one) => one?.model);
  // `some/model#high` gives the variant high; without a # the config's separate `variant` is used.
  const [id = '', variant = config?.variant] = textOf(config?.model).split('#');
  return { id, variant };
}

/** The older form prints each name, and below it the model as JSON. */
function verboseModels(text: string): EngineModel[] {
  // Splits before each line that looks like provider/model; the lookahead leaves that line at the
  // head of its block. Text ahead of the first model fails `modelLine` below and is dropped.
  return text.split(/\r?\n(?=[\w.-]+\/\S+\r?$)/m).flatMap((block) => {
    const [id = '', ...lines] = block.trim().split(/\r?\n/);
    const { name, variants } = parseObject(lines.join('\n')) ?? {};
    return modelLine.test(id)
      ? [{ id, name: textOf(name) || id, effortOptions: Object.keys(fieldsOf(variants) ?? {}) }]
      : [];
  });
}

export async function opencodeModels(program: string, env: NodeJS.ProcessEnv): Promise<EngineModel[]> {
  async function ask(...args: string[]) {
    const { code, stdout } = await askProgram(program, args, { ...env, ...withoutProjectConfig });
    return code === 0 ? stdout : '';
  }
  const major = Number.parseInt(versionIn(await ask('--version')) ?? '0');
  if (major === 0) return [];
  const verbose = major === 1 ? verboseModels(await ask('models', '--verbose')) : [];
  if (verbose.length) return verbose;
  const [listed, api, chosen] = await Promise.all([
    ask('models', ...(major > 1 ? ['--standalone'] : [])),
    major > 1 ? ask('api', '--standalone', 'GET', '/api/model') : '',
    configuredChoice(env),
  ]);
  const known = listOf(parseObject(api)?.data);
  if (!known.length) console.warn('[opencode] model variants unavailable; no Effort pill');
  return listed
    .split(/\s+/)
    .filter((id) => modelLine.test(id))
    .map((id) => {
      // A model that the API does not name keeps its id as name and has no efforts.
      const { name, variants } = known.find((model) => `${textOf(model.providerID)}/${textOf(model.id)}` === id) ?? {};
      const effortOptions = textsOf(variants, 'id');
      return {
        id,
        name: textOf(name) || id,
        effortOptions,
        ...(id === chosen.id && offeredDefault(effortOptions, chosen.variant)),
      };
    });
}
