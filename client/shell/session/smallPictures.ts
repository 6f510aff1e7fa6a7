/** Longest side of a picture on any screen, at the highest pixel density. */
const MAX_SIDE_PIXELS = 640;
/** Smaller files upload fast enough. */
const MAX_UNCHANGED_BYTES = 100 * 1024;

/** Downscales the pictures of a form: photos of a phone are a hundred times larger than they are ever shown. */
export async function withSmallPictures(form: FormData): Promise<FormData> {
  const small = new FormData();
  for (const [name, value] of form)
    small.append(name, value instanceof File ? await downscale(value) : value);
  return small;
}

/** False for animations and vector graphics. */
export const canBeSmall = ({ type }: File) => /^image\/(?!gif|svg)/.test(type);

/** A picture that the browser cannot decode stays as it is: the server decides whether it accepts the format. */
async function downscale(file: File): Promise<File> {
  if (file.size <= MAX_UNCHANGED_BYTES || !canBeSmall(file)) return file;
  const address = URL.createObjectURL(file);
  try {
    const picture = new Image();
    picture.src = address;
    await picture.decode();
    const small = await encode(drawScaled(picture));
    return small && small.size < file.size ? new File([small], file.name, { type: small.type }) : file;
  } catch {
    return file;
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** The browser applies the rotation that is stored in the photo. */
function drawScaled(picture: HTMLImageElement) {
  const { naturalWidth: width, naturalHeight: height } = picture;
  const scale = Math.min(1, MAX_SIDE_PIXELS / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(width * scale);
  canvas.height = Math.ceil(height * scale);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('This browser cannot draw');
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return context;
}

const encode = (context: CanvasRenderingContext2D) =>
  new Promise<Blob | null>(resolve =>
    context.canvas.toBlob(resolve, isTransparent(context) ? 'image/png' : 'image/jpeg', 0.85),
  );

/** Not exactly 255: some browsers change pixel values slightly, as a protection against fingerprinting. */
function isTransparent(context: CanvasRenderingContext2D) {
  const { width, height } = context.canvas;
  return context
    .getImageData(0, 0, width, height)
    .data.some((value, index) => index % 4 === 3 && value < 250);
}
