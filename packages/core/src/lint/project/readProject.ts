/** The pages of a project as a render loads them: the film, the scenes that it mounts, and what these link to. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { scanHtmlTags } from '@vantora/parsers/html/scanTags.ts';
import { fileOfAddress, folderOf, scenePathOf } from '../../references/projectPaths.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { readPage, type LintContext } from '../context.ts';
import { isLibraryAddress } from '../elements.ts';
import type { LinkedScript, LinkedStyles } from '../finding.ts';

/** What the linter asks of a folder. Paths are the project's own, with "/". */
export interface ProjectToLint {
  files: readonly string[];
  /** Null where there is no such text. */
  readText: (path: string) => Promise<string | null>;
  /** Absent where media cannot be looked into; null for what is no media file. */
  mediaFacts?: (path: string) => Promise<ProjectMedia | null>;
}

export interface ProjectMedia {
  /** Null where the file does not say. */
  seconds: number | null;
  videoCodec: string | null;
}

export interface Composition {
  path: string;
  context: LintContext;
}

export interface ReadProject extends ProjectToLint {
  /** The film first. */
  compositions: readonly Composition[];
  has: (path: string) => boolean;
}

const LONGEST_SCRIPT = 2 * 1024 * 1024;
/** Begins like a library that is given away: nobody's to correct here. */
const LICENSED = /^\s*\/\*(?:!|[^]{0,1000}?@license)/;

export async function readProject(project: ProjectToLint, path: string): Promise<ReadProject> {
  const files = new Set(project.files);
  const has = (file: string) => files.has(file);
  const compositions: Composition[] = [];
  const listed = new Set([path]);
  // The list grows while it is read; a scene that mounts itself stands in it already.
  for (const file of listed) {
    const html = await project.readText(file);
    if (html === null) continue;
    const composition = await readComposition({ ...project, has }, file, html, file !== path);
    compositions.push(composition);
    for (const host of composition.context.elements) {
      const scene = sceneOf(host, file, has);
      if (scene !== null) listed.add(scene);
    }
  }
  return { ...project, compositions, has };
}

/** The file that an element mounts, where there is one. */
export function sceneOf(host: HtmlElement, page: string, has: (path: string) => boolean): string | null {
  const source = host.getAttribute(ATTRIBUTE.compositionSrc);
  const scene = source === null ? null : scenePathOf(source, page, has);
  return scene !== null && has(scene) ? scene : null;
}

type Files = ProjectToLint & Pick<ReadProject, 'has'>;

async function readComposition(
  files: Files,
  path: string,
  html: string,
  isSubComposition: boolean,
): Promise<Composition> {
  const tags = scanHtmlTags(html).map(({ name, attributes }) => {
    return { name, attributes: new Map(attributes.map((attribute) => [attribute.name, attribute.value])) };
  });
  const styles = await readLinkedStyles(files, tags, path);
  const externalScripts = await readLinkedScripts(files, tags, path);
  const options = { filePath: path, isSubComposition, externalStyles: styles, externalScripts };
  return { path, context: readPage(html, options) };
}

interface Tag {
  name: string;
  attributes: ReadonlyMap<string, string>;
}

async function readLinkedStyles({ has, readText }: Files, tags: readonly Tag[], path: string): Promise<LinkedStyles[]> {
  const sheets: LinkedStyles[] = [];
  for (const { name, attributes } of tags) {
    const href = attributes.get('href') ?? '';
    if (name !== 'link' || !/\bstylesheet\b/i.test(attributes.get('rel') ?? '')) continue;
    const asset = fileOfAddress(href, { folder: folderOf(path), has });
    const content = asset?.isThere && asset.path.endsWith('.css') ? await readText(asset.path) : null;
    if (content !== null) sheets.push({ href, content, file: asset!.path });
  }
  return sheets;
}

async function readLinkedScripts(
  { has, readText }: Files,
  tags: readonly Tag[],
  path: string,
): Promise<LinkedScript[]> {
  const scripts: LinkedScript[] = [];
  for (const { name, attributes } of tags) {
    const source = attributes.get('src') ?? '';
    if (name !== 'script' || isLibraryAddress(source)) continue;
    const asset = fileOfAddress(source, { folder: folderOf(path), has });
    const isMap = attributes.get('type')?.trim().toLowerCase() === 'importmap';
    const isScript = asset?.isThere && (isMap ? /\.(?:json|importmap)$/i : /\.m?js$/i).test(asset.path);
    const content = isScript ? await readText(asset!.path) : null;
    if (content === null || content.length > LONGEST_SCRIPT || LICENSED.test(content)) continue;
    const attrs = [...attributes]
      .map(([attribute, value]) => `${attribute}="${value.replaceAll('"', '&quot;')}"`)
      .join(' ');
    scripts.push({ attrs, content, file: asset!.path });
  }
  return scripts;
}
