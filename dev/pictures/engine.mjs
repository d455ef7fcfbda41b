// For VNA_IMAGE_ENGINE_WORKER: the picture engine without a model and its runtime, to be tried and tested anywhere.
import { register } from 'tsx/esm/api';

register();
await import('./engine.ts');
