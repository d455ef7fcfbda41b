/**
 * A failure that the person is told about word for word: what happened, and what to do. Everything else that is
 * thrown counts as a fault of the program.
 */
export class Refusal extends Error {
  override name = 'Refusal';
}

/** Also of one that has come from the main process: of that, the name and the words are left. */
export const isRefusal = (failure: unknown): failure is Error => failure instanceof Error && failure.name === 'Refusal';
