import { rolldown } from 'rolldown';

/**
 * A script of this system as one text, ready to stand inside a script element. `entry` leads from `packages`. Takes some
 * 50 ms. For Node programs alone.
 */
export async function pageScript(entry: string): Promise<string> {
  // A bundled program lies two folders below the root; run from source, this file knows its neighbours.
  const packages = import.meta.url.endsWith('/pageScript.ts') ? '../../..' : '../../packages';
  const address = new URL(`${packages}/${entry}`, import.meta.url);
  const input = decodeURIComponent(address.pathname).replace(/^\/(?=[A-Za-z]:)/, '');
  const bundled = await rolldown({ input, platform: 'browser', logLevel: 'warn' });
  try {
    const { output } = await bundled.generate({ format: 'iife', minify: true, comments: false });
    // A closing tag inside a string would end the script element.
    return output[0].code.replaceAll('</script', '<\\/script').replaceAll('<!--', '<\\!--');
  } finally {
    await bundled.close();
  }
}
