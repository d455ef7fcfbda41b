export type ClipKind = 'video' | 'picture' | 'text' | 'sound' | 'caption' | 'composition';

/** Colour says the kind, on the timeline and on pictures of its clips. `edge` colours icons, waves and handles. */
export const clipLook: Record<ClipKind, { body: string; ink: string; edge: string; hover: string }> = {
  video: {
    body: 'bg-clip-video',
    ink: 'text-clip-video-ink',
    edge: 'text-clip-video-edge',
    hover: 'hover:inset-ring-clip-video-edge',
  },
  picture: {
    body: 'bg-clip-picture',
    ink: 'text-clip-picture-ink',
    edge: 'text-clip-picture-edge',
    hover: 'hover:inset-ring-clip-picture-edge',
  },
  // `bg-clip-text` is another utility: it cuts the background to the letters.
  text: {
    body: 'bg-(--clip-text)',
    ink: 'text-clip-text-ink',
    edge: 'text-clip-text-edge',
    hover: 'hover:inset-ring-clip-text-edge',
  },
  sound: {
    body: 'bg-clip-sound',
    ink: 'text-clip-sound-ink',
    edge: 'text-clip-sound-edge',
    hover: 'hover:inset-ring-clip-sound-edge',
  },
  caption: {
    body: 'bg-clip-caption',
    ink: 'text-clip-caption-ink',
    edge: 'text-clip-caption-edge',
    hover: 'hover:inset-ring-clip-caption-edge',
  },
  composition: {
    body: 'bg-clip-composition',
    ink: 'text-clip-composition-ink',
    edge: 'text-clip-composition-edge',
    hover: 'hover:inset-ring-clip-composition-edge',
  },
};
