import { FOOTAGE_TAG, SOUND_TAG } from './messages.ts';

/** The words "video" and "audio" where they mean the element. */
const mediaInSelector = /(^|[\s>+~,({}])(video|audio)(?![\w-])/g;

/** Lets selectors find what stands in the place of media; it counts as much as the element's own name. */
export function withStandIns(selectors: string): string {
  return selectors.replace(
    mediaInSelector,
    (_, before: string, name: string) => `${before}:is(${name}, ${name === 'video' ? FOOTAGE_TAG : SOUND_TAG})`,
  );
}
