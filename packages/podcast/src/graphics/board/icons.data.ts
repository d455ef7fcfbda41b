/**
 * Holds the small line drawings of the chips, each a path that one helper wraps in a 12 by 12 SVG
 * stroked in the colour of the surrounding text.
 */
const icon = (path: string) =>
  `<svg viewBox="0 0 12 12" fill="none" stroke="currentColor" stroke-width="1.1" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${path}</svg>`;

/**
 * chipOf picks these by key, and card writes them unescaped, so only fixed markup belongs here.
 */
export const icons = {
  catalog: icon('<path d="M1.5 1.5h3.6v3.6H1.5zM6.9 1.5h3.6v3.6H6.9zM1.5 6.9h3.6v3.6H1.5zM6.9 6.9h3.6v3.6H6.9z"/>'),
  sparkle: icon(
    '<path d="M6 1v2.6M6 8.4V11M1 6h2.6M8.4 6H11M2.6 2.6l1.5 1.5M7.9 7.9l1.5 1.5M9.4 2.6 7.9 4.1M4.1 7.9 2.6 9.4"/>',
  ),
  cutout: icon(
    '<circle cx="6" cy="4" r="2"/><path d="M2 10.5c.4-2.2 2-3.4 4-3.4s3.6 1.2 4 3.4" stroke-dasharray="1.4 1.4"/>',
  ),
  image: icon('<rect x="1.2" y="2" width="9.6" height="8" rx="1"/><path d="m1.2 8 2.6-2.6L6.4 8l1.5-1.4L10.8 9"/>'),
  drawn: icon('<path d="m2 10 .6-2.4L8.4 1.8l1.8 1.8-5.8 5.8z"/>'),
};
