import { WORKER_SCRIPT } from '../runtime/workerMessages.ts';
import { pageScript } from './pageScript.ts';

const texts = new Map<string, Promise<string>>();

/** Made once in a process. */
function textOf(entry: string): Promise<string> {
  const text =
    texts.get(entry) ??
    pageScript(entry).catch((failure: unknown) => {
      texts.delete(entry);
      throw failure;
    });
  texts.set(entry, text);
  return text;
}

/** The runtime as one script, and what it begins each worker of a film with. */
export async function runtimeText(): Promise<string> {
  const [page, worker] = await Promise.all([
    textOf('core/src/runtime/entry.ts'),
    textOf('core/src/runtime/workerEntry.ts'),
  ]);
  return `self.${WORKER_SCRIPT}=${JSON.stringify(worker)};${page}`;
}

/** The player of Lottie animations. */
export const lottieText = () => textOf('core/src/runtime/lottiePlayer.ts');
