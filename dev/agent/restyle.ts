/*
 * Gives the film's page the colour of a saved style, and can take back the damage of a careless
 * change. Restyle asks the app's tools for the styles, then for approval, and touches `index.html`
 * only once that is given.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { callTool } from './tools.ts';

const said = async (tool: string, input: Record<string, unknown>) => {
  // The tool's answer is a JSON list whose first item has a text, and that text is JSON again.
  const [{ text }] = JSON.parse(await callTool(tool, input)) as [{ text: string }];
  try {
    return JSON.parse(text) as Record<string, unknown>;
  } catch {
    // Text that is no JSON is taken for the tool's complaint and becomes the error's message.
    throw new Error(text);
  }
};

/** Gives the film the colours of a saved style. `carelessly`: its heading loses its words on the way. */
export async function restyle(name: string, carelessly: boolean, project: string): Promise<string> {
  const { styles } = (await said('read_style', {})) as { styles: { styleId: string; name: string }[] };
  const style = styles.find((one) => one.name === name);
  if (!style) return `There is no style called ${name}: ${styles.map((one) => one.name).join(', ')}.`;
  const { content } = await said('read_style', { styleId: style.styleId });
  const lines = { colours: 'The style’s own\nfirst', type: 'As it is', motion: 'As it is' };
  const { approved, note } = await said('apply_style', { styleId: style.styleId, ...lines });
  if (!approved) return String(note);
  // The first six-digit colour in the style's content, or a fixed one if it has none.
  const [colour] = /#[\da-f]{6}/i.exec(String(content)) ?? ['#123456'];
  await edit(project, (page) => {
    const styled = page.replace('</head>', `<style>h1 { color: ${colour} !important }</style></head>`);
    // Carelessly, `<h1>Boat</h1>` becomes `<h1><!--Boat--></h1>`, which putWordsBack can undo.
    return carelessly ? styled.replace(/(<h1[^>]*>)([^<]+)(<)/, '$1<!--$2-->$3') : styled;
  });
  return "It's restyled.";
}

/** What a careless restyle has taken away. */
export async function putWordsBack(project: string): Promise<string> {
  await edit(project, (page) => page.replaceAll(/<!--([^<]+)-->/g, '$1'));
  return 'The words are back.';
}

async function edit(project: string, change: (page: string) => string) {
  const file = join(project, 'index.html');
  await writeFile(file, change(await readFile(file, 'utf8')));
}
