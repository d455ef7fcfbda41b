import { createContext, use } from 'react';
import type { AppParts } from './appParts.ts';

export const AppPartsContext = createContext<AppParts | null>(null);

/** For rows and buttons that lead to a screen: they stand only where the screen does. */
export function useAppParts(): AppParts {
  return use(AppPartsContext)!;
}
