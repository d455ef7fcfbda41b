import { FOOTAGE_ATTR, SOUND_ATTR } from './messages.ts';

/** The words "video" and "audio" where they mean the element. */
const mediaInSelector = /(^|[\s>+~,({}])(video|audio)(?![\w-])/g;

/** As special as the element's own name is in a style sheet. */
export function withStandIns(selectors: string): string {
  return selectors.replace(mediaInSelector, (_, before: string, name: string) => {
    const attribute = name === 'video' ? FOOTAGE_ATTR : SOUND_ATTR;
    return `${before}:is(${name}, canvas:where([${attribute}]))`;
  });
}
