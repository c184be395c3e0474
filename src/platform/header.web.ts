export const HEADER_END: number = 0;
