/** The largest that any screen shows, on the sharpest display, in pixels. */
const LONGEST_SIDE = 640;
/** Nobody waits for so little, in bytes. */
const LITTLE = 100 * 1024;

/** The form with its photos made small: a phone's camera makes them a hundred times larger than anybody sees them. */
export async function withSmallPictures(form: FormData): Promise<FormData> {
  const small = new FormData();
  for (const [name, value] of form)
    small.append(name, value instanceof File ? await makeSmall(value) : value);
  return small;
}

/** Not what moves, or is drawn in lines. */
export const canBeSmall = ({ type }: File) => /^image\/(?!gif|svg)/.test(type);

/** What this browser cannot read stays as it is: the server says what it takes. */
async function makeSmall(file: File): Promise<File> {
  if (file.size <= LITTLE || !canBeSmall(file)) return file;
  const address = URL.createObjectURL(file);
  try {
    const picture = new Image();
    picture.src = address;
    await picture.decode();
    const small = await write(draw(picture));
    return small && small.size < file.size ? new File([small], file.name, { type: small.type }) : file;
  } catch {
    return file;
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** The browser turns it as the phone was held. */
function draw(picture: HTMLImageElement) {
  const { naturalWidth: width, naturalHeight: height } = picture;
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(width * scale);
  canvas.height = Math.ceil(height * scale);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('This browser cannot draw');
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return context;
}

const write = (context: CanvasRenderingContext2D) =>
  new Promise<Blob | null>(resolve =>
    context.canvas.toBlob(resolve, isTransparent(context) ? 'image/png' : 'image/jpeg', 0.85),
  );

/** Some browsers change each value by a hair, so that nobody knows a device again by them. */
function isTransparent(context: CanvasRenderingContext2D) {
  const { width, height } = context.canvas;
  return context
    .getImageData(0, 0, width, height)
    .data.some((value, index) => index % 4 === 3 && value < 250);
}
