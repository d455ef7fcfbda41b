/** Points up from a popup to what it belongs to. */
export const PopupArrow = () => (
  <svg width="14" height="8" viewBox="0 0 14 8" aria-hidden className="block fill-raised stroke-line-strong">
    <path d="M0 8.5 7 0.5l7 8" />
  </svg>
);
