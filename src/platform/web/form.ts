// The start address names the device that this browser tab stands for; the tab keeps it until another is named.
const FORMS = {
  phone: { model: 'Phone', maker: null, look: null },
  tablet: { model: 'Tablet', maker: null, look: null },
  tv: { model: 'TV', maker: null, look: 'modern' },
  'tv-classic': { model: 'TV', maker: null, look: 'classic' },
  firetv: { model: 'AFTV', maker: 'Amazon', look: null },
} as const;
const KEY = 'device';

const isForm = (name: string | null): name is keyof typeof FORMS =>
  name !== null && Object.hasOwn(FORMS, name);

function chosenForm(): keyof typeof FORMS {
  const asked = new URLSearchParams(location.search).get('device');
  if (isForm(asked)) sessionStorage.setItem(KEY, asked);
  const kept = sessionStorage.getItem(KEY);
  return isForm(kept) ? kept : 'phone';
}

export const form = FORMS[chosenForm()];
export const isTV = form.model === 'TV' || form.model === 'AFTV';
