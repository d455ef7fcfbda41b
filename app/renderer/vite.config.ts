import { readdirSync, readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

const here = fileURLToPath(new URL('.', import.meta.url));
const projectRoot = resolve(here, '../..');
const { version } = JSON.parse(readFileSync(resolve(projectRoot, 'package.json'), 'utf8')) as { version: string };

/** Every page of the app lies here as an `.html` file; absolute, or the dev server finds no dependencies beforehand. */
const pages = readdirSync(here)
  .filter((name) => name.endsWith('.html'))
  .map((name) => resolve(here, name));

/**
 * These are loaded beside Home, while nobody waits. With the sign Chromium compiles them whole on another thread; left to
 * itself it would compile some 1,300 functions one by one while the first film opens.
 */
const compiledAhead = new Set(['ProjectScreen', 'playerElement']);
const compileAhead: Plugin = {
  name: 'compile-ahead',
  generateBundle: {
    order: 'post',
    handler(_options, bundle) {
      for (const chunk of Object.values(bundle))
        if (chunk.type === 'chunk' && compiledAhead.has(chunk.name))
          chunk.code = `//# allFunctionsCalledOnLoad\n${chunk.code}`;
    },
  },
};

export default defineConfig({
  root: here,
  // The same files are served from several addresses.
  base: './',
  plugins: [react(), tailwindcss(), compileAhead],
  define: { __STUDIO_VERSION__: JSON.stringify(version) },
  build: {
    outDir: resolve(projectRoot, process.env.VANTORA_PAGES_OUT ?? '.build/pages'),
    emptyOutDir: true,
    // The pages come from this computer, and whoever starts the app reads what the build says.
    chunkSizeWarningLimit: 5000,
    rolldownOptions: { input: pages },
  },
});
