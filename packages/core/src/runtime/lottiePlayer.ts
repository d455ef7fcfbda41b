/** A script of its own, for films with Lottie animations. This build of the player runs no code out of an animation. */
import { giveBack } from './loadEvent.ts';
import lottie from 'lottie-web/build/player/lottie_light.js';

giveBack();
Object.assign(window, { lottie });
