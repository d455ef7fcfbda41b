import { withStandIns } from './standIns.ts';

/** A film's scripts look for its media, start and stop them and change how loud they are; the stand-ins answer to it all. */
export function answerForMedia() {
  for (const { prototype } of [Document, DocumentFragment, Element]) {
    const { querySelector, querySelectorAll } = prototype;
    prototype.querySelector = function (this: Document, selector: string) {
      return querySelector.call(this, withStandIns(selector));
    } as typeof querySelector;
    prototype.querySelectorAll = function (this: Document, selector: string) {
      return querySelectorAll.call(this, withStandIns(selector));
    } as typeof querySelectorAll;
  }
  Object.assign(HTMLCanvasElement.prototype, { play: () => Promise.resolve(), pause() {}, load() {}, volume: 1 });
}
