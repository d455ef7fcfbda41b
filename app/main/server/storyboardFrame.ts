import { html } from 'hono/html';

export interface StoryboardFrame {
  act?: string;
  /** Path of its picture, from the project's folder. */
  still?: string;
  title: string;
  timing: string;
  words: string;
  description: string;
}

/** One frame of the storyboard page; a new act begins with its name. `keepsFolder`: the page lies in the project's root. */
export function storyboardFrame(
  { act, still, title, timing, words, description }: StoryboardFrame,
  id: string,
  { actBefore, keepsFolder = false }: { actBefore?: string; keepsFolder?: boolean } = {},
): string {
  const parts = still?.split('/').map(encodeURIComponent) ?? [];
  const picture = still ? html`<img src="${(keepsFolder ? parts : parts.slice(1)).join('/')}" alt="" />` : '';
  const heading = act && act !== actBefore ? html`<section class="act">${act}</section>` : '';
  const copy = { title, time: timing, words, description };
  const lines = Object.entries(copy).map(([name, text]) => html`<div class="${name}">${text}</div>`);
  return String(
    html`${heading}
      <article class="frame" data-act="${act ?? ''}" data-frame="${id}">
        ${picture}
        <div class="copy">${lines}</div>
      </article>`,
  );
}
