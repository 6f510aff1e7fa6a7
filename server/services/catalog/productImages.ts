import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Product } from '../../model/catalog/product.ts';
import { getUploadsDir } from '../../utils/pathUtils.ts';

const FOLDER = 'products';
const UPLOADED = /^\/uploads\/products\/(?!\.{1,2}$)([^/\\]+)$/;

/** What a product keeps of its uploaded image. */
export const productImagePath = (fileName: string) => `/uploads/${FOLDER}/${fileName}`;

/** Call this when a product shows the image no longer. Another one may, and many images are not ours. */
export async function deleteProductImageFile(image: string | null): Promise<void> {
  const [, fileName] = UPLOADED.exec(image ?? '') ?? [];
  if (!fileName) return;
  try {
    if (await Product.count({ image })) return;
    await rm(join(getUploadsDir(), FOLDER, fileName), { force: true });
  } catch (error) {
    console.error('Error deleting product image:', error);
  }
}
