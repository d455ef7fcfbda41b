import { readdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

const here = fileURLToPath(new URL('.', import.meta.url));
const projectRoot = resolve(here, '../..');

/** Every page of the app lies here as an `.html` file; absolute, or the dev server finds no dependencies beforehand. */
const pages = readdirSync(here)
  .filter((name) => name.endsWith('.html'))
  .map((name) => resolve(here, name));

export default defineConfig({
  root: here,
  // The same files are served from several addresses.
  base: './',
  plugins: [react(), tailwindcss()],
  build: {
    outDir: resolve(projectRoot, process.env.VANTORA_PAGES_OUT ?? '.build/pages'),
    emptyOutDir: true,
    // The pages come from this computer, and whoever starts the app reads what the build says.
    chunkSizeWarningLimit: 5000,
    rolldownOptions: { input: pages },
  },
});
