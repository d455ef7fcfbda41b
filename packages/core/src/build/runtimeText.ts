import { rolldown } from 'rolldown';

let text: Promise<string> | undefined;

/**
 * The runtime as one script, ready to stand inside a script element. Made once in a process, in about 50 ms.
 * For Node programs alone.
 */
export function runtimeText(): Promise<string> {
  return (text ??= bundle().catch((failure: unknown) => {
    text = undefined;
    throw failure;
  }));
}

async function bundle(): Promise<string> {
  // A bundled program lies two folders below the root; run from source, this file knows its neighbours.
  const source = import.meta.url.endsWith('/runtimeText.ts')
    ? '../runtime/entry.ts'
    : '../../packages/core/src/runtime/entry.ts';
  const entry = decodeURIComponent(new URL(source, import.meta.url).pathname).replace(/^\/(?=[A-Za-z]:)/, '');
  const bundled = await rolldown({ input: entry, platform: 'browser', logLevel: 'warn' });
  try {
    const { output } = await bundled.generate({ format: 'iife', minify: true, comments: false });
    // A closing tag inside a string would end the script element.
    return output[0].code.replaceAll('</script', '<\\/script').replaceAll('<!--', '<\\!--');
  } finally {
    await bundled.close();
  }
}
