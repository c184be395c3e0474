export const HEADER_END: number = 0;
export const HEADER_START: number = 4;
