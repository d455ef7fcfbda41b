import { createCaptionStyles } from '@vantora/words/captions/captionStyles.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { transcriptsOf } from './transcriptService.ts';

/** What captions are made of: the looks, and what recordings say. */
export const captionPartsOf = oncePerApp((host: Host) => ({
  styles: createCaptionStyles(join(host.paths.resources, 'captions')),
  async saidIn(project: string, recording: string) {
    const said = await transcriptsOf(host).pages.words(project, recording);
    return said?.words.length ? { words: said.words, language: said.detectedLanguage } : undefined;
  },
}));
