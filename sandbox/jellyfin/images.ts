import type { Routes } from './routes';
import type { ServerState } from './state';

export const imageRoutes = (routes: Routes, state: ServerState) => {
  const draw: Parameters<Routes['get']>[1] = (c) => {
    const item = state.library.get(c.req.param('id')?.replace(/-/g, ''));
    if (!item?.art)
      return c.json(`${item?.name ?? 'Item'} does not have an image of type ${c.req.param('type')}`, 404);
    const hue = Number.parseInt(item.id.slice(0, 4), 16) % 360;
    const [w, h] = c.req.param('type') !== 'primary' ? [1280, 720] : [600, 900];
    return c.body(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}"><defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="hsl(${hue} 60% 45%)"/><stop offset="1" stop-color="hsl(${(hue + 70) % 360} 50% 12%)"/></linearGradient></defs><rect width="${w}" height="${h}" fill="url(#g)"/></svg>`,
      200,
      { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'public' },
    );
  };
  routes.get('/Items/:id/Images/:type', draw);
  routes.get('/Items/:id/Images/:type/:index', draw);
};
