import type { Art } from '../jellyfin/model';

export const blurhashOf = (_art: Art, _type: string) => 'LEHV6nWB2yk8pyo0adR*.7kCMdnj';
