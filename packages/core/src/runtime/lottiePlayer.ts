/** A script of its own, for films with Lottie animations. This build of the player runs no code out of an animation. */
import lottie from 'lottie-web/build/player/lottie_light.js';

Object.assign(window, { lottie });
