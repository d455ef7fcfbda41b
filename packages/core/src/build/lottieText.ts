import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';

/** The player of Lottie animations as one script, without the parts that would run code out of an animation. */
export async function lottieText(): Promise<string> {
  const file = createRequire(import.meta.url).resolve('lottie-web/build/player/lottie_light.min.js');
  return (await readFile(file, 'utf8')).replaceAll('</script', '<\\/script').replaceAll('<!--', '<\\!--');
}
