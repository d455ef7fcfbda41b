import IconBrandInstagram from '@tabler/icons-react/icons/IconBrandInstagram';
import IconBrandTiktok from '@tabler/icons-react/icons/IconBrandTiktok';
import IconBrandX from '@tabler/icons-react/icons/IconBrandX';
import IconBrandYoutube from '@tabler/icons-react/icons/IconBrandYoutube';
import IconPlayerPlay from '@tabler/icons-react/icons/IconPlayerPlay';
import type { ComponentType } from 'react';

export interface LinkSource {
  id: string;
  name: string;
  icon: ComponentType<{ size?: number; stroke?: number }>;
  host: RegExp;
  /** Said while the person is at it. */
  hint: string;
  /** Which of its posts work; none of a site whose links are not taken. */
  takes?: string;
  photo?: RegExp;
}

/** Sites that people bring links from. */
export const linkSources: LinkSource[] = [
  {
    id: 'tiktok',
    name: 'TikTok',
    icon: IconBrandTiktok,
    host: /(?:^|\.)tiktok\.com$/,
    hint: 'Paste the link of a TikTok video',
    takes: 'Public videos',
    photo: /\/photo\//,
  },
  {
    id: 'instagram',
    name: 'Instagram',
    icon: IconBrandInstagram,
    host: /(?:^|\.)instagram\.com$/,
    hint: 'Paste the link of a reel or a video post',
    takes: 'Public reels and video posts',
    photo: /[?&]img_index=/,
  },
  {
    id: 'x',
    name: 'X',
    icon: IconBrandX,
    host: /(?:^|\.)(?:x|twitter)\.com$/,
    hint: 'Paste the link of a post with a video',
    takes: 'Public posts with a video',
    photo: /\/photo\/\d/,
  },
  {
    id: 'vantora',
    name: 'Vantora',
    icon: IconPlayerPlay,
    // Or the services that whoever works on the app runs on this computer.
    host: /(?:^|\.)vantora\.|^127\.0\.0\.1$/,
    hint: 'Paste the link of a published project',
    takes: 'Published projects',
  },
  {
    id: 'youtube',
    name: 'YouTube',
    icon: IconBrandYoutube,
    host: /(?:^|\.)(?:youtube\.com|youtu\.be)$/,
    hint: 'Save the video first, then choose its file',
  },
];

/** Which site a link leads to, and why it cannot be taken where that is plain. */
export function linkSource(url: string): { source?: LinkSource; refusal?: string } {
  const { hostname } = new URL(url);
  const source = linkSources.find(({ host }) => host.test(hostname));
  if (!source) return { refusal: 'Only links from TikTok, Instagram, X or Vantora work here.' };
  if (!source.takes) return { source, refusal: `${source.name} links aren't supported.` };
  if (source.photo?.test(url)) return { source, refusal: `${source.name} photo posts can't be imported yet.` };
  return { source };
}
