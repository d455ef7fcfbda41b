/*
 * Puts together the parts that captions need, once per app: the styles, a reader for the looks of
 * websites, and access to spoken words. The store of website looks is shared: `readWebsite` keeps
 * each look in it, and `styles` is built on the same store. Websites are read by running `vantora`
 * as a separate program.
 */
import { createCaptionStyles } from '@vantora/words/captions/captionStyles.ts';
import { createWebsiteReader } from '@vantora/words/captions/captionWebsite.ts';
import { createWebsiteLooks } from '@vantora/words/captions/websiteLooks.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { join } from 'node:path';
import { googleFontsOf } from '../fonts/googleFonts.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { vantoraCli } from '../vantoraCli.ts';
import { transcriptsOf } from './transcriptService.ts';

/** What captions are made of: the looks, and what recordings say. */
export const captionPartsOf = oncePerApp((host: Host) => {
  const websites = createWebsiteLooks(join(host.paths.data, 'caption-websites.json'));
  const styles = createCaptionStyles(join(host.paths.resources, 'captions'), websites);
  const read = createWebsiteReader({
    async run(given, timeoutMs) {
      const { program, args, env } = vantoraCli(host, given);
      return (await runFile(program, args, { env, timeoutMs })).stdout;
    },
    // Runs only when the reader asks, so the Google list is not fetched while the app starts.
    families: async () => [
      ...(await googleFontsOf(host).list()).map(({ family }) => family),
      ...(await styles.families()),
    ],
  });
  return {
    styles,
    async readWebsite(address: unknown) {
      const look = await read(address);
      // The look is returned only after it has been kept, since its `id` comes from the store.
      return { ...look, id: await websites.keep(look) };
    },
    async saidIn(project: string, recording: string) {
      const said = await transcriptsOf(host).pages.words(project, recording);
      // A transcript without words counts as no transcript, so callers need to handle only
      // undefined.
      return said?.words.length ? { words: said.words, language: said.detectedLanguage } : undefined;
    },
  };
});
