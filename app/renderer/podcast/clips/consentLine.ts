/** Where the words of the cut go while it is read for clips. `engine`: whose model reads them; none while nobody knows. */
export function planningConsentLine(engine: string | undefined): string {
  if (engine === undefined) return "Planning sends this cut's words to your agent's model.";
  if (engine === 'quor') return "Planning sends this cut's words to Vantora's model and uses your Vantora credits.";
  if (engine === 'claude') return "Planning sends this cut's words to Claude Code, on your own plan.";
  return "Your agent cannot plan clips; they are picked from the cut's words instead.";
}

/** Why the clips were picked without a model. */
export function pickedFromWords(engine: string | undefined): string {
  if (engine === undefined) return 'They were picked from the words, as no agent is connected.';
  return engine === 'quor' || engine === 'claude'
    ? 'The model did not answer, so they were picked from the words.'
    : 'Your agent cannot plan clips, so they were picked from the words.';
}
