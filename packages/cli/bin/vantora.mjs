#!/usr/bin/env node
// Bundles the command when its sources have changed, then runs it.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { buildCommand } from '../../../scripts/build.mjs';

process.env.VANTORA_RESOURCES ||= join(import.meta.dirname, '../../../app/resources');
await import(pathToFileURL(join(await buildCommand(), 'vantora.mjs')).href);
