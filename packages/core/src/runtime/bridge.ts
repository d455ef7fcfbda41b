import type { PreviewCommand, PreviewEvents } from '@vantora/studio-contracts/preview/messages.ts';
import { VANTORA_BRIDGE_SOURCES } from '../marks.ts';

export type Post = <Type extends keyof PreviewEvents>(type: Type, fields: PreviewEvents[Type]) => void;

/** The way to the page that holds this frame. A page that stands alone has nobody to tell. */
export function createPost(page: Window): Post {
  return (type, fields) => {
    if (page.parent === page) return;
    // The frame cannot know the origin of its host. What it says is the composition's own content, which the host has.
    page.parent.postMessage({ ...(fields as object), source: VANTORA_BRIDGE_SOURCES.preview, type }, '*');
  };
}

/** Commands of the host alone: a frame inside the composition, or a window it opened, cannot drive it. */
export function hearCommands(page: Window, carryOut: (command: PreviewCommand) => void): () => void {
  const heard = (event: MessageEvent<Partial<PreviewCommand> | null>) => {
    if (event.source !== page.parent || page.parent === page) return;
    if (event.data?.source === VANTORA_BRIDGE_SOURCES.host && event.data.type === 'control')
      carryOut(event.data as PreviewCommand);
  };
  page.addEventListener('message', heard);
  return () => page.removeEventListener('message', heard);
}
