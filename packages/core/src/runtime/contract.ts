/** On every element whose time has not come or is over. A style rule of the runtime hides what carries it. */
export const OFF_STAGE_ATTR = 'data-vna-off';
