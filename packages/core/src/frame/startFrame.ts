import { VANTORA_BRIDGE_SOURCES } from '../marks.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { createGeometry } from './geometry.ts';
import { createHandles } from './handles.ts';
import { readingRequests, type Answers } from './reading.ts';

interface Request {
  source: typeof VANTORA_BRIDGE_SOURCES.host;
  type: 'request';
  id: number;
  name: keyof Answers;
  args: unknown[];
}

/** Answers what the page asks of this frame. Only the window that holds the frame is heard. */
export function startFrame(page: Window, runtime: Runtime) {
  const parts = { page: page.document, runtime, handles: createHandles(), geometry: createGeometry(page.document) };
  const answers: Partial<Answers> = {
    ...readingRequests(parts),
  };

  page.addEventListener('message', (event: MessageEvent<Partial<Request> | null>) => {
    const request = event.data;
    if (event.source !== page.parent || request?.source !== VANTORA_BRIDGE_SOURCES.host || request.type !== 'request')
      return;
    void answer(request as Request);
  });

  async function answer({ id, name, args }: Request) {
    let result: unknown = null;
    try {
      const work = Object.hasOwn(answers, name) ? (answers[name] as (...given: unknown[]) => unknown) : undefined;
      result = (await work?.(...args)) ?? null;
    } catch (failure) {
      console.warn(`[Vantora] The preview could not answer "${name}".`, failure);
    }
    const transfer = result instanceof ImageBitmap ? [result] : [];
    page.parent.postMessage(
      { source: VANTORA_BRIDGE_SOURCES.preview, type: 'answer', id, result },
      { targetOrigin: '*', transfer },
    );
  }
}
