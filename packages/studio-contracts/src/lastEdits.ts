/** A page's function that hands over what is typed or moved and not on its way yet; it settles once that is saved. */
export const LAST_EDITS = 'vantoraLastEdits';
