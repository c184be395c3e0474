/** What Android leaves free at the end of a page's header, in dp. */
export const HEADER_END: number = 16;
