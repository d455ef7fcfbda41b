import type { CountedPost } from '@vantora/studio-contracts/publish/insights.ts';

export type SortKey = 'published' | 'views' | 'likes' | 'comments' | 'watch_time' | 'shares';
export interface Sort {
  key: SortKey;
  dir: 'asc' | 'desc';
}

const values: Record<SortKey, (post: CountedPost) => number | undefined> = {
  published: ({ published_at: at }) => (at === undefined ? undefined : Date.parse(at)),
  views: (post) => post.view_count,
  likes: (post) => post.like_count,
  comments: (post) => post.comment_count,
  watch_time: (post) => post.watch_time_minutes,
  shares: (post) => post.share_count,
};

/** A new key begins with the most; the same one turns round. */
export const sortBy = ({ dir, key }: Sort, next: SortKey): Sort => ({
  key: next,
  dir: key === next && dir === 'desc' ? 'asc' : 'desc',
});

/** What has no value comes after what has one, and what was removed at the very end, whichever way it is sorted. */
export function sortPosts(posts: readonly CountedPost[], { dir, key }: Sort): CountedPost[] {
  const isRemoved = ({ status }: CountedPost) => status === 'video_removed';
  const there = posts.filter((post) => !isRemoved(post));
  const valued = there.filter((post) => values[key](post) !== undefined);
  const sign = dir === 'asc' ? 1 : -1;
  return [
    ...valued.toSorted((a, b) => sign * (values[key](a)! - values[key](b)!)),
    ...there.filter((post) => values[key](post) === undefined),
    ...posts.filter(isRemoved),
  ];
}
