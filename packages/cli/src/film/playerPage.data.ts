/** The page around a film that plays in a browser of the person's own. */
export const playerPage = (script: string) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Vantora</title>
<style>
  html { color-scheme: dark; accent-color: #3ce6ac; background: #22201c; color: #f2ede6; font: 13px/1.4 system-ui, sans-serif }
  body { margin: 0; height: 100vh; display: flex; flex-direction: column }
  main { flex: 1; min-height: 0; margin: 16px 16px 0; position: relative; overflow: hidden; cursor: pointer }
  iframe { position: absolute; left: 50%; top: 50%; border: 0; background: white; pointer-events: none }
  footer { display: flex; align-items: center; gap: 12px; padding: 12px 16px }
  button { font: inherit; color: inherit; width: 64px; height: 28px; border: 0; border-radius: 14px; background: #3d3934 }
  button:hover { background: #4a453f }
  :focus-visible { outline: 2px solid #3ce6ac; outline-offset: 2px }
  input { flex: 1; margin: 0 }
  output { font-variant-numeric: tabular-nums }
  p { margin: 0; padding: 0 16px 12px; color: #ffb3a1; white-space: pre-line }
  p:empty { display: none }
</style>
<main></main>
<footer>
  <button type="button">Play</button>
  <input type="range" min="0" max="0" step="any" value="0" aria-label="Moment">
  <output></output>
</footer>
<p role="status"></p>
<script>${script}</script>
</html>
`;
