/*
 * Builds the page in ../reviewPage/ with Vite and returns it as a map from file name to content
 * type and bytes. The output stays in memory, and its addresses start with /r/, so the map has to
 * be served from there.
 */
import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { build } from 'vite';

const types: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.woff2': 'font/woff2',
};

interface BuiltFile {
  type: string;
  content: Uint8Array<ArrayBuffer>;
}

/** The reviewer's page, made of the app's own pieces when somebody first opens a link. */
export async function buildReviewPage(): Promise<Map<string, BuiltFile>> {
  const built = await build({
    root: fileURLToPath(new URL('../reviewPage/', import.meta.url)),
    base: '/r/',
    configFile: false,
    logLevel: 'error',
    plugins: [react(), tailwindcss()],
    build: { write: false, chunkSizeWarningLimit: 5000 },
  });
  // Vite may answer with several outputs, with one, or with a watcher that has no output and gives
  // an empty map.
  const output = Array.isArray(built) ? built.flatMap((one) => one.output) : 'output' in built ? built.output : [];
  return new Map(
    output.map((file) => {
      const content = file.type === 'chunk' ? file.code : file.source;
      const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : new Uint8Array(content);
      return [file.fileName, { type: types[extname(file.fileName)] ?? 'application/octet-stream', content: bytes }];
    }),
  );
}
