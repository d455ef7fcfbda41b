import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import { useEffect } from 'react';
import { create } from 'zustand';

export interface LibraryVideo {
  id: string;
  title: string;
  clip: string | null;
  still: string | null;
  /** In the order of the video. */
  moments: { id: string; title: string; startMs: number; endMs: number }[];
}

interface LibraryVideos {
  status: 'unread' | 'reading' | 'ready' | 'failed';
  /** For each moment, the video that it was cut from, and its place among those of that video. */
  homes: ReadonlyMap<string, { video: LibraryVideo; index: number }>;
  expiresAt: number;
}

const useVideos = create<LibraryVideos>(() => ({ status: 'unread', homes: new Map(), expiresAt: 0 }));

/** Where a moment comes from; the library is read once, and again when its addresses have run out. */
export function useMomentHome(moment: string | undefined) {
  const home = useVideos(({ homes }) => (moment === undefined ? undefined : homes.get(moment)));
  useEffect(() => {
    if (moment !== undefined) void read();
  }, [moment]);
  return home;
}

async function read() {
  const { expiresAt, status } = useVideos.getState();
  if (status === 'reading' || (status === 'ready' && expiresAt > Date.now())) return;
  useVideos.setState({ status: 'reading' });
  try {
    const library = await desktop.moments.videos();
    const videos = (library?.videos ?? []).flatMap(videoOf);
    const homes = new Map(
      videos.flatMap((video) => video.moments.map(({ id }, index) => [id, { video, index }] as const)),
    );
    useVideos.setState({ status: videos.length > 0 ? 'ready' : 'failed', homes, expiresAt: library?.expiresAt ?? 0 });
  } catch (failure) {
    console.warn('[library videos] read failed:', failure);
    useVideos.setState({ status: 'failed' });
  }
}

const textOr = (value: unknown) => (typeof value === 'string' && value ? value : null);

/** A service has written the record. */
function videoOf({ id, moments, posterUrl, title, videoUrl }: Moment): LibraryVideo[] {
  const own = (Array.isArray(moments) ? moments : []) as LibraryVideo['moments'];
  const isWhole = own.every((moment) => typeof moment?.id === 'string' && moment.endMs > moment.startMs);
  if (!isWhole || typeof title !== 'string') return [];
  return [{ id, title, clip: textOr(videoUrl), still: textOr(posterUrl), moments: own }];
}
