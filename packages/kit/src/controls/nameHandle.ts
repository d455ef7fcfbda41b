import { createContext, type PointerEvent } from 'react';

/**
 * Dragging a property's name changes its number. The number's field calls this with what a press on the name shall do, and
 * gets the function that takes that back. Null: the name does not stand outside of the field.
 */
export const NameHandle = createContext<((press: (event: PointerEvent<Element>) => void) => () => void) | null>(null);
