import { readFile } from 'node:fs/promises';

const isSource = import.meta.url.endsWith('/pageScript.ts');

/** Where the build of the programs puts a script, beside the programs themselves. @public The build asks for it. */
export const builtScriptName = (entry: string) => `page-${entry.replaceAll('/', '-').replace(/\.ts$/, '.js')}`;

/**
 * A script of this system as one text, ready to stand inside a script element. `entry` leads from `packages`. A built
 * program finds it finished, as does a run of tests; run from source it takes some 50 ms. For Node programs alone.
 */
export async function pageScript(entry: string): Promise<string> {
  const { VANTORA_PROGRAMS: built } = process.env;
  if (isSource && !built) return bundlePageScript(entry);
  const name = builtScriptName(entry);
  const file = isSource ? `${built}/${name}` : new URL(name, import.meta.url);
  return readFile(file, 'utf8').catch(() => bundlePageScript(entry));
}

/** @public The build asks for it. */
export async function bundlePageScript(entry: string): Promise<string> {
  // A bundled program lies two folders below the root; run from source, this file knows its neighbours.
  const packages = isSource ? '../../..' : '../../packages';
  const address = new URL(`${packages}/${entry}`, import.meta.url);
  const input = decodeURIComponent(address.pathname).replace(/^\/(?=[A-Za-z]:)/, '');
  const { rolldown } = await import('rolldown'); // a built program needs none
  const bundled = await rolldown({ input, platform: 'browser', logLevel: 'warn' });
  try {
    const { output } = await bundled.generate({ format: 'iife', minify: true, comments: false });
    // A closing tag inside a string would end the script element.
    return output[0].code.replaceAll('</script', '<\\/script').replaceAll('<!--', '<\\!--');
  } finally {
    await bundled.close();
  }
}
