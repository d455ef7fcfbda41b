import { offerVolume } from '@vantora/core/runtime/scriptedVolume.ts';
import { FOOTAGE_TAG, SOUND_TAG } from './messages.ts';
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
  const { getElementsByTagName } = Document.prototype;
  Document.prototype.getElementsByTagName = function (this: Document, name: string) {
    // These names go through the patched `querySelectorAll`, so a lookup by tag finds what a
    // selector would; "VIDEO" is asked for as "video".
    return /^(?:video|audio|canvas)$/i.test(name)
      ? (this.querySelectorAll(name.toLowerCase()) as unknown as HTMLCollectionOf<Element>)
      : getElementsByTagName.call(this, name);
  } as typeof getElementsByTagName;
  for (const tag of [FOOTAGE_TAG, SOUND_TAG]) {
    customElements.define(
      tag,
      class extends HTMLElement {
        static {
          offerVolume(this.prototype);
        }
        /**
         * Resolves at once, so that a script which waits for `play()` goes on.
         */
        play = () => Promise.resolve();
        pause() {}
        load() {}
      },
    );
  }
}
