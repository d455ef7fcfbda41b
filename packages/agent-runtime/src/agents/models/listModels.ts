/*
 * Answers which models a person can choose for an agent, from one of three sources. Codex is read
 * from the cache file in its home folder, two agents are asked by running their `models` command,
 * and the others get the fixed list in `engineModels`. Each source is turned into the same
 * `EngineModel` shape. `listModels` catches what goes wrong on the way, so its callers see an
 * empty list instead of an error.
 */
import type { EngineModel } from '@vantora/studio-contracts/agents/engineList.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

import { isEngine, programOf } from '../engines.ts';
import { engineModels } from '../models.data.ts';
import { type Fields, listOf, parseObject, textOf } from '../parsers/parser.ts';

const askMs = 10_000;

/**
 * The models that an agent offers, as it tells them itself. None: it chooses by itself, or could not be asked; then the
 * person has nothing to choose, and nothing fails.
 */
export async function listModels(engine: string, env: NodeJS.ProcessEnv): Promise<EngineModel[]> {
  try {
    switch (engine) {
      case 'codex':
        // The `await` inside the `try` matters here and below: a promise returned as it is would
        // reject past the `catch`.
        return codexModels(await codexCache(env));
      case 'opencode':
        return namedModels(await ask(engine, ['models'], env));
      case 'agy':
        return namedModels(await ask(engine, ['models'], env));
      default:
        return engineModels[engine] ?? [];
    }
  } catch (failure) {
    console.warn(`[${engine}] models unread:`, (failure as Error).message);
    return [];
  }
}

async function ask(engine: string, args: string[], env: NodeJS.ProcessEnv): Promise<string> {
  const program = isEngine(engine) && findProgram(programOf(engine, env), env);
  // An unknown or uninstalled agent gives empty text, which `namedModels` turns into no models,
  // without a warning.
  if (!program) return '';
  // A project's own settings may name programs to run.
  const own = { ...env, OPENCODE_DISABLE_PROJECT_CONFIG: '1', OPENCODE_CONFIG_PROJECT_DISABLE: '1' };
  return (await runFile(program, args, { env: own, cwd: homedir(), timeoutMs: askMs })).stdout;
}

/** A line each: the id, and behind a tab its name. */
function namedModels(text: string): EngineModel[] {
  return text.split(/\r?\n/).flatMap((line) => {
    const [id = '', name = ''] = line.split('\t').map((part) => part.trim());
    // Lines whose first part holds a space or is empty are skipped, such as headings. "a/b\tBig"
    // gives id "a/b" with name "Big"; without a tab the id is also the name.
    return /^[\w.:@/-]+$/.test(id) ? [{ id, name: name || id, effortOptions: [] }] : [];
  });
}

/** Codex keeps what its service offers to this account. */
async function codexCache(env: NodeJS.ProcessEnv): Promise<Fields | undefined> {
  // `CODEX_HOME` wins; otherwise the folder is `.codex` in the home of the given environment.
  const home = env.CODEX_HOME ?? join(env.HOME ?? homedir(), '.codex');
  return parseObject((await unlessMissing(readFile(join(home, 'models_cache.json'), 'utf8'))) ?? '');
}

function codexModels(cache: Fields | undefined): EngineModel[] {
  const place = (model: Fields) => (typeof model.priority === 'number' ? model.priority : Number.POSITIVE_INFINITY);
  // Lower priorities come first and models without one go last: 2, none, 1 becomes 1, 2, none.
  // Equal places are compared beforehand because Infinity minus Infinity is NaN, which is no
  // order.
  return listOf(cache?.models)
    .filter(({ slug, visibility }) => textOf(slug) && visibility === 'list')
    .sort((one, other) => (place(one) === place(other) ? 0 : place(one) - place(other)))
    .map((model) => {
      const id = textOf(model.slug);
      // Levels without a readable effort are dropped, and the default below counts only if it is
      // among those left.
      const effortOptions = listOf(model.supported_reasoning_levels).flatMap(({ effort }) => textOf(effort) || []);
      const usual = textOf(model.default_reasoning_level);
      const tiers = model.additional_speed_tiers;
      return {
        id,
        name: textOf(model.display_name) || id,
        effortOptions,
        ...(effortOptions.includes(usual) && { defaultEffort: usual }),
        ...(Array.isArray(tiers) && tiers.includes('fast') && { fast: true }),
      };
    });
}
