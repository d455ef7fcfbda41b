import { FOOTAGE_ATTR } from './messages.ts';

/** The word "video" where it means the element. */
const videoInSelector = /(^|[\s>+~,({}])video(?![\w-])/g;

/** As special as "video" itself is in a style sheet. */
export function withStandIns(selectors: string): string {
  return selectors.replace(videoInSelector, `$1:is(video, canvas:where([${FOOTAGE_ATTR}]))`);
}
