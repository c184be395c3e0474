import { FONT } from './font';

// Where a browser draws otherwise than a device.
const style = document.createElement('style');
style.textContent = `
/* The reach of a control at the edge would make the page wider than the window. */
#root { overflow: clip; }
/* Controls draw their focus themselves. */
:focus { outline: none; }
/* Tight letter spacing would cut the last letter of a line. */
div[dir="auto"] { overflow: clip !important; overflow-clip-margin: .1em; }
:where(div[dir="auto"]) { min-width: 0; }
/* The router gives its titles another font than all other texts have. */
h1[role="heading"] { font-family: ${FONT} !important; }
/* A page beneath another keeps its size, as on a device: a list that had none would forget where it was. */
div[aria-hidden="true"][style*="display: none"] { display: flex !important; visibility: hidden; }
/* A picture takes the end of any change for that of its fade, and one that ends before it is loaded would hide it. */
[data-expoimage] img { transition-property: opacity; }
/* Tab passes over a page that shows behind another, as behind the player: on a device it gets no keys. */
div[aria-hidden="true"][style*="display: flex"] { interactivity: inert; }
`;
document.head.append(style);
