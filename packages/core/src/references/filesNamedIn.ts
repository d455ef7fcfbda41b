import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { HtmlDocument, elementsIn, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { FoundAddress } from './codeAddresses.ts';
import { formatOfFile, kindOfFile, placesOf, type Format, type ReferenceKind } from './places.ts';
import { fileOfAddress, folderOf } from './projectPaths.ts';

export interface FileReference {
  path: string;
  kind: ReferenceKind;
  /** Null in a file that is no page. */
  element: HtmlElement | null;
}

/**
 * The project files that a page, style sheet, script or JSON file names, each as often as it does, in its order. `path` is
 * the text's own. With `has`, an address that leads to a file only from the project's folder is read from there, as it is
 * when the film is played, and texts that name a file wherever a page or a script keeps them count too.
 */
export function filesNamedIn(text: string, path = FILM_PAGE, has?: (path: string) => boolean): FileReference[] {
  const format = formatOfFile(path);
  if (format) return format.read(text).flatMap((found) => fileOf(found, format, null, path, has));
  return [...elementsIn(new HtmlDocument(text).documentElement)].flatMap((element) =>
    placesOf(element).flatMap((place) =>
      place.read(place.value).flatMap((found) => fileOf(found, place, element, path, has)),
    ),
  );
}

function fileOf(
  { address, isLoose, isBeginning, fromProject }: FoundAddress,
  { kind, isMention }: Format,
  element: HtmlElement | null,
  path: string,
  has?: (path: string) => boolean,
): FileReference[] {
  if (isBeginning || isMention) return [];
  const file = fileOfAddress(address, { folder: folderOf(path), has, fromProject });
  if (!file || file.path === '' || (isLoose && !file.isThere)) return [];
  return [{ path: file.path, kind: kind ?? kindOfFile(file.path, file.isThere), element }];
}
