import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import { realTime } from '../runtime/realTime.ts';

/** Names for elements, so that a page can speak of what it cannot touch. They die with the document. */
export function createHandles() {
  // A handle of the document before must not name something else in this one.
  const documentName = realTime.random().toString(36).slice(2, 8);
  const names = new WeakMap<Element, Handle>();
  const elements = new Map<Handle, WeakRef<Element>>();
  let count = 0;

  return {
    of(element: Element): Handle {
      let handle = names.get(element);
      if (!handle) {
        count += 1;
        handle = `${documentName}-${count}`;
        names.set(element, handle);
        elements.set(handle, new WeakRef(element));
      }
      return handle;
    },
    element(handle: Handle): HTMLElement | undefined {
      const element = elements.get(handle)?.deref();
      if (element?.isConnected) return element as HTMLElement;
      if (!element) elements.delete(handle);
      return undefined;
    },
  };
}

export type Handles = ReturnType<typeof createHandles>;
