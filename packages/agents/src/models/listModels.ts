/*
 * Finds out which models an agent offers and keeps the answers between launches. `listModels` runs
 * the engine's reader and falls back to the fixed list when that fails or tells nothing.
 * `createModelLists` puts two stores around it: a JSON file per engine, which gives a quick
 * answer, and a map of promises, which keeps an engine from being asked again while it holds one.
 * A list that differs from the file replaces it, and models noted as refused are left out of what
 * callers get.
 */
import type { EngineModel } from '@vantora/studio-contracts/agents/engineList.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';

import { askProgram } from '../checks/askProgram.ts';
import { askCopilot } from '../checks/signInChecks.ts';
import { askCodex } from '../codex/session.ts';
import { isEngine, programOf } from '../engines.ts';
import { codexHome, codexSettings } from '../environment/agentHomes.ts';
import { qoderSettings } from '../launch/ownSettings.ts';
import { engineModels } from '../models.data.ts';
import { type Fields, fieldsOf, listOf, numberOf, parseObject, textOf } from '../parsers/parser.ts';
import { claudeModels } from './claudeModels.ts';
import { offeredDefault, textsOf } from './modelFacts.ts';
import { opencodeModels } from './opencodeModels.ts';

type Reader = (program: string, env: NodeJS.ProcessEnv) => Promise<EngineModel[]>;

/** What the person's own settings ask for is what it works with, whether or not its maker lists that. */
const codexModels: Reader = async (program, env) => {
  const { effort, model, provider } = await codexSettings(env);
  const listed = provider ? [] : await codexListed(program, env, effort);
  if (!model) return listed;
  // A model from the settings that is not listed goes first, with no efforts, since nothing is
  // known of it.
  const all = listed.some(({ id }) => id === model) ? listed : [codexModel(model, model, [], []), ...listed];
  // This replaces the server's own default mark, so that the configured model alone carries it.
  return all.map((one) => ({ ...one, isDefault: one.id === model }));
};

/** Its server knows best; without one, what it has kept of its service's last answer. */
async function codexListed(program: string, env: NodeJS.ProcessEnv, effort: string | undefined) {
  const served = await askCodex(program, env, 'model/list', {});
  if (Array.isArray(served?.data)) {
    return listOf(served.data)
      .filter(({ hidden, model }) => textOf(model) && hidden !== true)
      .map((model) => {
        const efforts = textsOf(model.supportedReasoningEfforts, 'reasoningEffort');
        const facts = codexModel(model.model, model.displayName, efforts, model.additionalSpeedTiers);
        // The configured effort is tried before the model's own: with low and medium on offer, a
        // configured high is passed over and a default of medium taken.
        return {
          ...facts,
          ...offeredDefault(efforts, effort, model.defaultReasoningEffort),
          isDefault: model.isDefault === true,
        };
      });
  }
  // Lower numbers come first; a model without a priority sorts behind the numbered ones.
  const place = ({ priority }: Fields) => numberOf(priority) ?? Number.MAX_SAFE_INTEGER;
  return listOf(fieldsOf(await readJsonOr(join(codexHome(env), 'models_cache.json'), {}).catch(() => ({})))?.models)
    .filter(({ slug, visibility }) => textOf(slug) && visibility === 'list')
    .sort((one, other) => place(one) - place(other))
    .map((model) => {
      const efforts = textsOf(model.supported_reasoning_levels, 'effort');
      const facts = codexModel(model.slug, model.display_name, efforts, model.additional_speed_tiers);
      return { ...facts, ...offeredDefault(efforts, effort, model.default_reasoning_level) };
    });
}

function codexModel(id: unknown, name: unknown, effortOptions: string[], tiers: unknown): EngineModel {
  return {
    id: textOf(id),
    name: textOf(name) || textOf(id),
    effortOptions,
    ...(textsOf(tiers).includes('fast') && { fast: true }),
  };
}

const copilotModels: Reader = async (program, env) => {
  const { logs } = await askCopilot({ program, env, timeoutMs: 20_000 }, 'vantora-model-list');
  for (const log of logs) {
    const usual = /default model:? +([\w.-]+)/i.exec(log)?.[1];
    // Its log has other texts under that name too.
    for (const [, written = ''] of log.matchAll(/"models":\s*("(?:[^"\\]|\\.)*")/g)) {
      // `written` is a JSON string that holds JSON itself: the first parse takes off the quotes
      // and escapes, then `copilotList` reads the list within. A text that gives no models is
      // passed over for the next match.
      const models = copilotList(textOf(parseObject(`{"text":${written}}`)?.text), usual);
      if (models.length) return models;
    }
  }
  return [];
};

function copilotList(text: string, usual: string | undefined): EngineModel[] {
  return listOf(parseObject(`{"list":${text}}`)?.list)
    .filter(({ capabilities, id, model_picker_enabled: isListed, policy }) => {
      return (
        textOf(id) && isListed && fieldsOf(capabilities)?.type === 'chat' && fieldsOf(policy)?.state !== 'disabled'
      );
    })
    .map(({ capabilities, id, name }) => ({
      ...{ id: textOf(id), name: textOf(name) || textOf(id), harnessPicks: true },
      effortOptions: textsOf(fieldsOf(fieldsOf(capabilities)?.supports)?.reasoning_effort),
      ...(id === usual && { runsByDefault: true }),
    }));
}

/** A line each: the id, and what is behind it. Other lines are words for people. */
const listedModels =
  (line: RegExp): Reader =>
  async (program, env) => {
    const { code, stdout } = await askProgram(program, ['models'], env, { timeoutMs: 5000 });
    // `matchAll` throws on a pattern without the g flag, so each `line` needs it; the m flag lets
    // ^ and $ hold per line. For grok, `* some-model (default)` gives the id some-model and, with
    // no name captured, that id as its name too.
    const lines = [...(code === 0 ? stdout : '').matchAll(line)];
    return lines.map(([, id = '', name = '']) => ({ id, name: name.trim() || id, effortOptions: [] }));
  };

/** It names none but the one of its settings. */
const qoderModels: Reader = async (_program, env) => {
  const { model } = (await qoderSettings(env)) ?? {};
  const id = textOf(fieldsOf(model)?.name ?? model);
  return id ? [{ id, name: id, effortOptions: [], isDefault: true }] : [];
};

/**
 * An engine without an entry is not asked: the optional call in `listModels` gives undefined,
 * which leads to the fixed list.
 */
const readers: Record<string, Reader> = {
  claude: claudeModels,
  codex: codexModels,
  opencode: opencodeModels,
  copilot: copilotModels,
  agy: listedModels(/^(\S+)\t(.+)$/gm),
  grok: listedModels(/^[ *-]*([\w.:@/-]*\w)(?:\t(.+)| \(default\))?\r?$/gm),
  qoder: qoderModels,
};

/** None: it chooses by itself, or could not be asked; then the person has nothing to choose, and nothing fails. */
export async function listModels(engine: string, env: NodeJS.ProcessEnv): Promise<EngineModel[]> {
  const program = isEngine(engine) && findProgram(programOf(engine, env), env);
  try {
    const told = program ? await readers[engine]?.(program, env) : undefined;
    if (told?.length) return told;
  } catch (failure) {
    console.warn(`[${engine}] CLI probe failed:`, (failure as Error).message);
  }
  // Claude gets its four fixed models here when the probe fails; Codex has no fixed list, so its
  // answer is empty.
  return engineModels[engine] ?? [];
}

/**
 * Asking takes a second or more, so the last list is the answer while the agent is asked, once in a launch.
 * `onChanged`: it has answered with another one.
 */
export function createModelLists(
  folder: string,
  envOf: (engine: string) => Promise<NodeJS.ProcessEnv>,
  onChanged?: (engine: string) => void,
) {
  /** Listed, and refused to this account when a run asked for them. */
  const refused = new Set<string>();
  // One promise per engine, pending or settled. It is dropped after an empty or failed answer, so
  // that the next call asks again.
  const asked = new Map<string, Promise<EngineModel[]>>();
  const fileOf = (engine: string) => join(folder, `${engine}.models.json`);
  let isStale = false;

  async function ask(engine: string) {
    const models = await listModels(engine, await envOf(engine));
    const before = await readJsonOr(fileOf(engine), []).catch(() => []);
    if (!models.length) asked.delete(engine);
    else if (!isDeepStrictEqual(before, models)) {
      await writeJson(fileOf(engine), models);
      if (listOf(before).length) onChanged?.(engine);
    }
    return models;
  }

  return {
    async of(engine: string): Promise<EngineModel[]> {
      if (!isEngine(engine)) return [];
      const asking = asked.get(engine) ?? ask(engine);
      asked.set(engine, asking);
      // Besides dropping the entry, this handles the rejection when a kept list is returned and
      // nobody awaits `asking`; a caller that does await it still gets the error.
      asking.catch(() => asked.delete(engine));
      // After `forget` the file may belong to another account, so callers wait for the agent
      // instead.
      const kept = isStale ? [] : listOf(await readJsonOr(fileOf(engine), []).catch(() => []));
      const models = kept.length ? (kept as unknown as EngineModel[]) : await asking;
      // Filtering here rather than on saving lets a refusal count at once for kept lists too.
      return models.filter(({ id }) => !refused.has(`${engine} ${id}`));
    },
    noteRefused: (engine: string, model: string) => void refused.add(`${engine} ${model}`),
    /** Another account or another version has other models. */
    forget() {
      isStale = true;
      asked.clear();
      refused.clear();
    },
  };
}
