import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';

/** On every element whose time has not come or is over. A style rule of the runtime hides what carries it. */
export const OFF_STAGE_ATTR = 'data-vna-off';
/** On those of them that are taken out of the flow meanwhile (`rooms.ts`). */
export const ROOMLESS_ATTR = 'data-vna-roomless';

/** On a standing video whose picture is not the wanted one yet. It keeps its box and shows none. */
export const AWAITED_ATTR = 'data-vna-awaited';

/** On a video, image or canvas whose picture the runtime draws itself, and the element that it draws it in. */
export const REDRAWN_ATTR = 'data-vna-color-grading-source-hidden';
export const PICTURE_TAG = 'vna-picture';
/** Everything whose picture may be redrawn. */
export const GRADED = `[${names.colorGrading}], [${names.colorGroup}], [${names.visualEffects}]`;
