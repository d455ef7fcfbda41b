/*
 * Keeps account of the model and the runtime that cutouts need: how many bytes are still to load,
 * the download itself, and where the engine finds both. The byte counts from missing() decide what
 * isHere and places answer, and places refuses until both are zero, so a download through ensure
 * comes first. Where isPlayed is set, each method answers as if everything were there, without
 * reading the pack list or the disk.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import type { PackProgress } from '@vantora/system/packs/downloadChecked.ts';
import { ensureModelFiles } from '@vantora/system/packs/modelFiles.ts';
import { readPackList } from '@vantora/system/packs/packList.ts';
import { ensureRuntime, runtimeBytes } from '@vantora/system/packs/runtimes.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { EnginePlaces } from './engine/pictureEngine.ts';

const runtime = 'onnxruntime';
/** The model that tells what a picture is of. */
const subjectModel = 'subject';
const cutoutTool = 'The cutout tool';

interface Ensuring {
  signal?: AbortSignal;
  onProgress?: (progress: PackProgress & { id: string }) => void;
}

interface ModelParts {
  env: NodeJS.ProcessEnv;
  /** Where models are kept. */
  folder: string;
  /** Another engine plays this one, and needs nothing. */
  isPlayed: boolean;
}

/** What the work on pictures takes, and a release offers for download. */
export function createPictureModels({ env, folder, isPlayed }: ModelParts) {
  // Without a pack list there are simply no models, which missing() then reports as undefined.
  const listed = async () => {
    const list = await readPackList(env);
    return { baseUrl: list?.baseUrl ?? '', models: list?.models ?? {} };
  };
  // A file counts only at its exact listed size. With 60 of 100 bytes on disk the answer is 100,
  // not 40.
  const toLoad = async ({ bytes, file }: { bytes: number; file: string }) =>
    (await unlessMissing(stat(join(folder, file))))?.size === bytes ? 0 : bytes;

  /** Nothing where this version has no such tool for this computer. */
  async function missing() {
    if (isPlayed) return { models: { [subjectModel]: 0 }, runtimeBytes: 0 };
    const [{ models }, ofRuntime] = [await listed(), await runtimeBytes(runtime, env)];
    const model = models[subjectModel];
    // The runtime is compared with undefined because 0 is a good answer: nothing left to load.
    if (!model || ofRuntime === undefined) return undefined;
    return { models: { [subjectModel]: await toLoad(model) }, runtimeBytes: ofRuntime };
  }

  return {
    missing,

    /** Whether it works at once, without a download. */
    async isHere(): Promise<boolean> {
      const left = await missing();
      return left !== undefined && left.runtimeBytes + left.models[subjectModel]! === 0;
    },

    /** False: called off. */
    async ensure(ids: readonly string[], { onProgress, signal }: Ensuring = {}): Promise<boolean> {
      if (isPlayed) return true;
      try {
        // The runtime comes first; if it fails or is called off, no model is fetched.
        await ensureRuntime(runtime, {
          env,
          signal,
          onProgress: (progress) => onProgress?.({ id: 'runtime', ...progress }),
        });
      } catch (failure) {
        // Judged by the signal, not by the kind of error: whatever fails here after calling off
        // gives false, and other failures go on to the caller.
        if (signal?.aborted) return false;
        throw failure;
      }
      return ensureModelFiles(folder, ids, { manifest: await listed(), name: 'the cutout tool', signal, onProgress });
    },

    async places(): Promise<EnginePlaces> {
      if (isPlayed) return { runtime: '', model: { file: '' } };
      const left = await missing();
      if (!left) throw new Refusal(`${cutoutTool} isn't available for this computer.`);
      // Asking for the places never starts the download of a missing pack; it refuses instead.
      if (left.runtimeBytes > 0 || left.models[subjectModel]! > 0)
        throw new Refusal(`${cutoutTool} isn't downloaded yet.`);
      // The `!` leans on missing(), which gives undefined when the list lacks this model.
      const { file, provider } = (await listed()).models[subjectModel]!;
      return {
        runtime: await ensureRuntime(runtime, { env }),
        model: { file: join(folder, file), ...(provider && { provider }) },
      };
    },
  };
}

export type PictureModels = ReturnType<typeof createPictureModels>;
