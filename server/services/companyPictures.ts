import { db } from '../lib/database.ts';
import { not } from '../lib/model/conditions.ts';
import { Product } from '../model/catalog/product.ts';
import { File } from '../model/file.ts';
import { deleteProductImageFile } from './catalog/productImages.ts';
import { deleteUnusedPhoto, findPhotos } from './checklists/checklistPhotos.ts';
import { removeUploadedFile } from './fileService.ts';

/** All stored pictures of a company, by kind. */
export async function findPictures(company_id: number) {
  const files = await File.findAll({ where: { company_id }, columns: ['file_url'] });
  const products = await Product.findAll({ where: { company_id, image: not(null) }, columns: ['image'] });
  return { files, products, photos: await findPhotos(company_id) };
}

/** Deletes the picture files of a deleted company, because they are public to anyone who knows the URL. */
export async function removePictures({ files, products, photos }: Awaited<ReturnType<typeof findPictures>>) {
  for (const { file_url } of files) await removeUploadedFile(file_url);
  for (const { image } of products) await deleteProductImageFile(image);
  await db.queueReads(async () => {
    for (const photo of photos) await deleteUnusedPhoto(photo);
  });
}
