/*
 * Hands a film to the components beneath a `FilmContext` provider. `useFilm` throws where there is
 * none, and the two selector hooks build on it, one for the film's store and one for its player's.
 */
import { createContext, use } from 'react';
import { useStore } from 'zustand';
import type { PlayerState } from '../player/playerState.ts';
import type { Film } from './film.ts';
import type { FilmState } from './filmState.ts';

export const FilmContext = createContext<Film | null>(null);

export function useFilm(): Film {
  const film = use(FilmContext);
  if (!film) throw new Error('useFilm is only for what the project screen shows.');
  return film;
}

export function useFilmState<Slice>(read: (state: FilmState) => Slice): Slice {
  return useStore(useFilm().store, read);
}

export function usePlayer<Slice>(read: (state: PlayerState) => Slice): Slice {
  return useStore(useFilm().player.store, read);
}
