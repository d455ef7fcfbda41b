/*
 * Lies over the banners during a drag and starts a podcast edit from a single dropped folder. It
 * looks at the drop in the capture phase, before the elements inside it, and either claims the
 * event or leaves it untouched to travel on. The highlight is the only state it keeps.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState, type DragEvent } from 'react';
import { startPodcast } from '../start/startPodcast.ts';

/**
 * `look` is also the React key, so no two may be the same; the icon comes twice and could not
 * serve.
 */
const cards = [
  { icon: 'film', look: '-rotate-9 bg-clip-video text-clip-video-edge' },
  { icon: 'microphone', look: 'z-1 bg-clip-sound text-clip-sound-edge' },
  { icon: 'film', look: 'rotate-9 bg-clip-video text-clip-video-edge' },
] as const;

/**
 * Takes the folder of a recording session; what else is dropped here goes where it goes anywhere on Home. It stays in the
 * page while it is not shown: a drop ends the drag before it is told here.
 */
export function PodcastDrop({ shown }: { shown: boolean }) {
  const [isOver, setOver] = useState(false);

  function take(event: DragEvent) {
    // A drop is not followed by a `dragleave`, so the highlight is cleared here, whatever was
    // dropped.
    setOver(false);
    const [item, ...more] = event.dataTransfer.items;
    // One folder alone passes. A file, dragged text, or a folder with anything beside it gives
    // null. It is read at once, because the dropped items are out of reach after the event.
    const session = item?.webkitGetAsEntry()?.isDirectory && more.length === 0 ? item.getAsFile() : null;
    if (!session) return;
    // Keeps the browser from handling the folder itself, and handlers further along from taking
    // the same drop again.
    event.preventDefault();
    event.stopPropagation();
    void startPodcast(session);
  }
  // Moving onto a child also fires `dragleave`; the highlight goes only when the pointer has left
  // the whole section.
  return (
    <section
      data-podcast-drop
      data-drag-over={isOver || undefined}
      aria-label="Drop a recording session"
      hidden={!shown}
      onDragEnter={() => setOver(true)}
      onDragLeave={({ currentTarget, relatedTarget }) =>
        currentTarget.contains(relatedTarget as Node) || setOver(false)
      }
      onDropCapture={take}
      className="absolute inset-x-0 top-0 z-2 flex h-42 items-center justify-center gap-6 rounded-panel bg-raised px-6 shadow-pop transition-colors data-drag-over:bg-accent-soft"
    >
      <span aria-hidden className="flex flex-none max-[1100px]:hidden">
        {cards.map(({ icon, look }) => (
          <span
            key={look}
            className={`-mx-1.5 grid h-16 w-12 place-items-center rounded-control ring-2 ring-raised ${look}`}
          >
            <Icon name={icon} size={18} />
          </span>
        ))}
      </span>
      <p className="max-w-[34ch] text-read text-ink-2">
        <b className="block text-body font-strong text-ink">Let go to start a podcast edit</b>
        Anything that isn't a session folder goes in the box as usual.
      </p>
    </section>
  );
}
