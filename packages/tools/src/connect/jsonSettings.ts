import { applyEdits, type JSONPath, modify, parse, type ParseError } from 'jsonc-parser';
import { type Fields, fieldsOf } from '@vantora/agents/parsers/parser.ts';
import { isDeepStrictEqual } from 'node:util';

const bodyOf = (text: string) => (text.trim() ? text.replace(/^\uFEFF/, '') : '{}\n');

/** Settings of another program, with comments and last commas. Nothing where they cannot be read. */
export function readSettings(text: string): Fields | undefined {
  const errors: ParseError[] = [];
  const value: unknown = parse(bodyOf(text), errors, { allowTrailingComma: true });
  return errors.length ? undefined : fieldsOf(value);
}

/** Only this value changes; every other byte stays. Without a value the member goes. */
export function withSetting(text: string, path: JSONPath, value: unknown): string {
  const body = bodyOf(text);
  const formattingOptions = { insertSpaces: true, tabSize: 2, eol: body.includes('\r\n') ? '\r\n' : '\n' };
  return applyEdits(body, modify(body, path, value, { formattingOptions }));
}

/** What the person has added to the entry stays. */
export function withServerEntry(text: string, name: string, members: Fields): string {
  const servers = fieldsOf(readSettings(text)?.mcpServers);
  const entry = fieldsOf(servers?.[name]);
  if (!servers) return withSetting(text, ['mcpServers'], { [name]: members });
  if (!entry) return withSetting(text, ['mcpServers', name], members);
  return Object.entries(members)
    .filter(([member, value]) => !isDeepStrictEqual(entry[member], value))
    .reduce((edited, [member, value]) => withSetting(edited, ['mcpServers', name, member], value), text);
}
