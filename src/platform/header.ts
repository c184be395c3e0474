/** What Android leaves free at the end of a page's header, in dp. */
export const HEADER_END: number = 16;
/** What is free before a title that follows something of ours. */
export const HEADER_START: number = 16;
