import { useChosenKit } from '../composer/neighbours.ts';
import type { ChosenKit } from '../frame/hosts/hosts.ts';
import { useFilm } from '../studio/FilmContext.ts';

/** The brand that the project's films are made in; null for none, and while nobody is signed in who keeps some. */
export const useProjectKit = (): ChosenKit | null => useChosenKit(useFilm().path);
