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

/** The runtime as one script. */
export const runtimeText = () => textOf('core/src/runtime/entry.ts');

/** The player of Lottie animations. */
export const lottieText = () => textOf('core/src/runtime/lottiePlayer.ts');
