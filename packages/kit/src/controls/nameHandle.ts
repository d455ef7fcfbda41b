import { createContext, type PointerEvent } from 'react';

/** By it a number whose name stands outside of its field hands out what drags it. Answers how to take that back. */
export const NameHandle = createContext<((press: (event: PointerEvent<Element>) => void) => () => void) | null>(null);
