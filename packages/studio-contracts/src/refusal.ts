/**
 * A failure that the person is told about word for word: what happened, and what to do. Everything else that is
 * thrown counts as a fault of the program.
 */
export class Refusal extends Error {
  override name = 'Refusal';
}
