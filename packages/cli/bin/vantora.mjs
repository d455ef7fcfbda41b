#!/usr/bin/env node
// Bundles the command when its sources have changed, then runs it.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { buildPrograms } from '../../../scripts/build.mjs';

await import(pathToFileURL(join(await buildPrograms(), 'vantora.mjs')).href);
