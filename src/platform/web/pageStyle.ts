// Where a browser draws otherwise than a device.
const style = document.createElement('style');
style.textContent = `
/* Controls draw their focus themselves. */
:focus { outline: none; }
/* Tight letter spacing would cut the last letter of a line. */
div[dir="auto"] { overflow: clip !important; overflow-clip-margin: .1em; min-width: 0; }
`;
document.head.append(style);
