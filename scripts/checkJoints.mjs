// `node scripts/checkJoints.mjs FOLDER`: each joint of the main process (app/main/joints.ts) has one provider at most.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const [folder] = process.argv.slice(2);
const providers = new Map();
for (const file of readdirSync(folder, { recursive: true })) {
  if (!file.endsWith('.ts') || /\.(test|testkit)\.ts$/.test(file)) continue;
  for (const [, name] of readFileSync(join(folder, file), 'utf8').matchAll(/\bprovide\(\s*'(\w+)'/g))
    providers.set(name, [...(providers.get(name) ?? []), file]);
}
const shared = [...providers].filter(([, files]) => files.length > 1);
for (const [name, files] of shared) console.log(`"${name}" has more than one provider: ${files.join(', ')}`);
process.exit(shared.length ? 1 : 0);
