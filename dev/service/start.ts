/*
 * Opens the house on the port given as first argument, else 0, and prints its address.
 */
import { openHouse } from './house.ts';

const { address } = await openHouse({ port: Number(process.argv[2] ?? 0) });
console.log(`The maker's services answer at ${address}`);
