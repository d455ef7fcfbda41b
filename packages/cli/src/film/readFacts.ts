/*
 * Asks the page's capture script for the film's facts, and turns a wrong answer into a failure
 * that a person can act on.
 */
import { type Page, WrongAnswer } from '@vantora/browser/page.ts';
import { filmFacts } from '../page/answers.ts';
import type { FilmFacts } from '../page/messages.ts';
import { RenderFailure } from '../render/renderFailure.ts';

/** What a loaded film says of itself. */
export function readFacts(page: Page): Promise<FilmFacts> {
  return page.ask(filmFacts, '__vnaCapture.read()').catch((cause: unknown) => {
    // Other failures pass unchanged, since `runFilm` tells a time limit by the error's name.
    if (!(cause instanceof WrongAnswer)) throw cause;
    const sentence =
      'The film tells impossible things about its length, videos or sounds: one of its scripts meddles with the recording. Take that script out, then try again.';
    throw new RenderFailure('broken_film', sentence, { cause });
  });
}
