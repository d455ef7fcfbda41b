/*
 * Sends picture operations to a helper and turns its unexpected failures into a plainly worded
 * refusal. Each request first asks `whereFrom` for the places, then passes them on together with
 * the operation and its arguments, and the helper's answer settles the promise that the caller
 * holds.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createAskedHelper } from '@vantora/system/process/askedHelper.ts';
import type { PictureOperations } from './operations.ts';
import type { ModelPlace } from './sessions.ts';

export interface PictureQuestion {
  operation: string;
  args: object;
  places: EnginePlaces;
}

/** Where the code that runs models lies, and the model. */
export interface EnginePlaces {
  runtime: string;
  model: ModelPlace;
}

export interface PictureEngine {
  request: <Name extends keyof PictureOperations>(
    operation: Name,
    args: Parameters<PictureOperations[Name]>[0],
    signal?: AbortSignal,
  ) => ReturnType<PictureOperations[Name]>;
  end: () => Promise<void>;
}

/** `module`: the built `pictures.process.ts`. `whereFrom` refuses while something is missing that is to be downloaded. */
export function createPictureEngine(module: string, whereFrom: () => Promise<EnginePlaces>): PictureEngine {
  const helper = createAskedHelper<PictureQuestion, unknown>(module, 'vantora-pictures');
  return {
    request: (async (operation: string, args: object, signal?: AbortSignal) => {
      // Awaited outside the `catch` below, so a refusal from `whereFrom` reaches the caller
      // unchanged and is not noted as an error.
      const question = { operation, args, places: await whereFrom() };
      return helper.ask(question, { signal }).catch((cause: unknown) => {
        // Refusals and aborted requests are expected ends, so they pass on without a note.
        if (cause instanceof Refusal || signal?.aborted) throw cause;
        noteError(cause, 'pictures');
        throw new Refusal('The cutout tool stopped unexpectedly. Try that again.', { cause });
      });
    }) as PictureEngine['request'],
    end: helper.end,
  };
}
