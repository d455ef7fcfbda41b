/** Whatever the person said stands at the right, in this shape. */
export const bubbleLook = 'w-fit max-w-[84%] min-w-0 rounded-[13px] rounded-br-[4px] bg-chosen px-3 py-2 text-read';
