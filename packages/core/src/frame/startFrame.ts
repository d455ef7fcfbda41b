/*
 * Connects the preview frame with the window that holds it. Requests arrive as window messages, or
 * through a port whose messages are sent on as window messages, and one table of answers serves
 * both. The frame also speaks unasked: after a change in the runtime it posts the clip list, if
 * that differs, and then a notice of the change.
 */
import { VANTORA_BRIDGE_SOURCES } from '../marks.ts';
import { realTime } from '../runtime/realTime.ts';
import type { CompositionPage, Runtime } from '../runtime/runtime.ts';
import { actingRequests } from './acting.ts';
import { animationRequests } from './animationScript.ts';
import { captionRequests } from './captions.ts';
import { createClipLengths } from './clipLengths.ts';
import { listClips } from './clips.ts';
import { editingRequests } from './editing.ts';
import { createGeometry } from './geometry.ts';
import { gestureRequests } from './gestures.ts';
import { createHandles } from './handles.ts';
import { holdKeys } from './holdKeys.ts';
import { layerMotionRequests } from './layerMotion.ts';
import { followMotionDeclarations } from './motionPreview.ts';
import { pageEditRequests } from './pageEdits.ts';
import { pictureRequests } from './pictures.ts';
import { tellPressesAndKeys } from './pointing.ts';
import { readingRequests, type Answers } from './reading.ts';
import { softReloadRequest } from './softReload.ts';
import { createTextEditing } from './textEditing.ts';

interface Request {
  source: typeof VANTORA_BRIDGE_SOURCES.host;
  type: 'request';
  id: number;
  name: keyof Answers;
  args: unknown[];
}

/**
 * The port itself travels in the event's ports, not in this data.
 */
interface PortOffer {
  source: typeof VANTORA_BRIDGE_SOURCES.host;
  type: 'port';
}

/** Answers what the page asks of this frame. Only the window that holds the frame is heard. */
export function startFrame(page: CompositionPage, runtime: Runtime) {
  const { document } = page;
  // One set of handles and geometry, shared by the request makers below.
  const parts = { page: document, runtime, handles: createHandles(), geometry: createGeometry(document) };
  const text = createTextEditing(parts);
  const answers: Answers = {
    ...readingRequests(parts),
    ...editingRequests(parts),
    ...pageEditRequests(parts),
    ...gestureRequests(parts),
    ...animationRequests(parts),
    ...layerMotionRequests(parts),
    ...captionRequests(parts),
    ...pictureRequests(parts),
    ...actingRequests(parts),
    ...softReloadRequest(page, runtime),
    ...text.answers,
  };
  tellPressesAndKeys({ ...parts, page, isEditingText: text.isEditing });
  holdKeys(globalThis as typeof globalThis & Window, text.isEditing);
  followMotionDeclarations(document, runtime);

  // The last clip list as JSON. It starts empty, which no list's JSON is, so even a list without
  // clips is posted once.
  let told = '';
  let telling = 0;
  const tellClips = () => {
    const clips = listClips(runtime);
    const news = JSON.stringify(clips);
    if (news !== told) runtime.post('timeline', { clips });
    told = news;
  };
  const learnLengths = createClipLengths(runtime, tellClips);
  const tellChange = () => {
    // Cleared first, so that a change during the telling can set a new timer.
    telling = 0;
    tellClips();
    runtime.post('changed', {});
    learnLengths();
  };
  // While a timer waits, further changes add none: five in a row lead to one telling.
  runtime.onChange(() => {
    // After the picture: a list of a thousand clips takes its time.
    telling ||= realTime.setTimeout(tellChange);
  });

  // An event sent on from the port carries the parent as its source, or the check here would drop
  // it.
  page.addEventListener('message', ({ source, data, ports }: MessageEvent<Partial<Request | PortOffer> | null>) => {
    if (source !== page.parent || data?.source !== VANTORA_BRIDGE_SOURCES.host) return;
    if (data.type === 'request') void answer(data as Request);
    // What comes through it counts as posted to this window.
    if (data.type === 'port')
      ports[0]!.onmessage = (event) => page.dispatchEvent(new MessageEvent('message', { source, data: event.data }));
  });

  // Answers may overtake one another, so each carries the id of its request.
  async function answer({ id, name, args }: Request) {
    // A bitmap is handed over, not copied, and can't be used in this frame afterwards.
    const tell = (result: unknown) =>
      page.parent.postMessage(
        { source: VANTORA_BRIDGE_SOURCES.preview, type: 'answer', id, result },
        { targetOrigin: '*', transfer: result instanceof ImageBitmap ? [result] : [] },
      );
    try {
      // Only own names count, so "toString" finds nothing. An unknown name and an answer without a
      // result both give null.
      const work = Object.hasOwn(answers, name) ? (answers[name] as (...given: unknown[]) => unknown) : undefined;
      tell((await work?.(...args)) ?? null);
    } catch (failure) {
      // Also where a sealed film may not hand over the pixels of its own pictures.
      console.warn(`[Vantora] The preview could not answer "${name}".`, failure);
      // Reached too when a result can't be cloned for posting. The asker gets null instead of
      // waiting on.
      tell(null);
    }
  }
}
