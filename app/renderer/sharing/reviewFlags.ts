import { create } from 'zustand';
import { useEffect } from 'react';
import { onOtherAccount } from '../account/sameAccount.ts';

/** Whether the service offers something to this account: null until it has said so, and only a plain yes counts. */
function createReviewFlag(read: () => Promise<boolean>) {
  const useValue = create<{ on: boolean | null }>(() => ({ on: null }));
  let latest = 0;
  let isFollowing = false;

  async function ask() {
    const mine = ++latest;
    const on = await read().then(
      (answer) => answer === true,
      () => false,
    );
    if (mine === latest && on !== useValue.getState().on) useValue.setState({ on });
  }
  function follow() {
    if (isFollowing) return;
    isFollowing = true;
    void ask();
    addEventListener('focus', () => void ask());
    onOtherAccount(() => {
      useValue.setState({ on: null });
      void ask();
    });
  }
  return function useFlag(): boolean | null {
    useEffect(follow, []);
    return useValue(({ on }) => on);
  };
}

/** Films can be shared on a page where people watch and comment. */
export const useReviewAccess = createReviewFlag(() => desktop.review.enabled());
/** That page can carry the project's files. */
export const useShareFiles = createReviewFlag(() => desktop.review.shareFiles());
