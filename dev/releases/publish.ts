/** Makes and signs the feeds of a folder of builds: see README.md. */
import { readFile } from 'node:fs/promises';
import { publishFolder } from './publishFolder.ts';

const [folder, address] = process.argv.slice(2);
const { VANTORA_RELEASE_KEY: keyFile } = process.env;
if (!folder || !address || !keyFile) {
  console.error('VANTORA_RELEASE_KEY=KEY.pem node --import tsx dev/releases/publish.ts FOLDER https://ADDRESS');
  process.exit(2);
}
const latest = await publishFolder(folder, address.replace(/\/$/, ''), await readFile(keyFile, 'utf8'));
console.log(`${latest} is the newest build now. Upload ${folder} as it is, latest.json last.`);
